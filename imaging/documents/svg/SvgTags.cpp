#include "imaging/documents/svg/SvgTags.h"

#include "imaging/documents/svg/SvgMarkup.h"

#include <QLocale>

namespace {

QString TransformText(const QTransform& m)
{
    const auto list = [](std::initializer_list<double> numbers) {
        QStringList texts;
        for (const double number : numbers)
            texts += QString::number(number + 0.0, 'f', QLocale::FloatingPointShortest);
        return u'(' + texts.join(u',') + u')';
    };
    if (m.isScaling())
        return QStringLiteral("matrix") + list({ m.m11(), m.m12(), m.m21(), m.m22(), m.dx(), m.dy() });
    return m.isIdentity() ? QString() : QStringLiteral("translate") + list({ m.dx(), m.dy() });
}

QString WithoutTitles(const TIESVGNode& node)
{
    QString text;
    const QChar* next = node.Text.begin();
    const TIESVGNode *const title = node.Child(iestTitle), *const description = node.Child(iestDesc);
    for (const TIESVGNode& child : node.Children)
        if (&child == title || &child == description)
            text += QStringView(std::exchange(next, child.Text.end()), child.Text.begin());
    return text += QStringView(next, node.Text.end());
}

QString CommentText(QStringView comment)
{
    constexpr QStringView Marks = u"<>- ";
    comment = comment.sliced(2);
    while (!comment.isEmpty() && Marks.contains(comment.front()))
        comment = comment.sliced(1);
    while (!comment.isEmpty() && Marks.contains(comment.back()))
        comment.chop(1);
    return comment.toString();
}

} // namespace

TIESVGTag IESVGTagOf(const TIESVGElement& element, const TIESVGSurroundings& around)
{
    const TIESVGNode& node = element.Node;
    TIESVGTag tag = { node.Type, node.Type == iestSVG ? node.StartTag.toString() : WithoutTitles(node),
        IESVGStylesAsAttributes(around.Style), TransformText(around.Transform), element.Link.toString(),
        node.Type == iestComment ? CommentText(node.Text) : element.Title(), element.ForcedSize.width(),
        element.ForcedSize.height() };
    if (const TIESVGTextPiece* piece = element.Piece) {
        tag.Content =
            QStringLiteral(R"(<text x="%1" y="%2">%3</text>)")
                .arg(IESVGNumber(piece->Start.x()), IESVGNumber(piece->Start.y()), IESVGEncodeText(piece->Text));
        TIESVGStyle placed = piece->Style;
        placed.Texts[iespTextAnchor] = placed.Texts[iespBaseline] = {};
        tag.InheritedStyles = IESVGStylesAsAttributes(placed);
        tag.ActiveTransforms = TransformText(element.Transform);
    }
    return tag;
}
