#include "controls/commands/Messages.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Occasion.h"
#include "controls/commands/Spoken.h"
#include "controls/commands/Translate.h"
#include "controls/commands/WorkBar.h"
#include "platform/BackgroundWork.h"
#include "platform/FileId.h"
#include "platform/Stopped.h"
#include "platform/Volumes.h"

#include <QApplication>
#include <QClipboard>
#include <QHash>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QStatusBar>
#include <QTextBoundaryFinder>
#include <QToolTip>

#include <algorithm>
#include <span>

namespace {

constexpr int LeastWidth = 380; // of a text that is longer

constexpr QChar Break(0x200b); // a space without width

// A name without spaces may be wider than the screen, and labels break lines only between words.
QString Breakable(const QString& text)
{
    constexpr qsizetype Piece = 40;
    QString result;
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, text);
    for (qsizetype begin = 0, sinceBreak = 0; begin < text.size();) {
        characters.setPosition(begin);
        const qsizetype end = std::max(begin + 1, characters.toNextBoundary());
        if (sinceBreak == Piece)
            result += Break;
        sinceBreak = text[begin].isSpace() ? 0 : sinceBreak % Piece + 1;
        result += QStringView(text).sliced(begin, end - begin);
        begin = end;
    }
    return result;
}

// As many as half the screen has room for: below them stand the buttons.
qsizetype LinesShown(const QMessageBox& box, const QStringList& lines)
{
    constexpr qsizetype Least = 2, Most = 10;
    const QFontMetrics metrics = box.fontMetrics();
    int room = box.screen()->availableSize().height() / 2;
    qsizetype count = 0;
    for (const QString& line : lines.first(std::min(Most, lines.size()))) {
        room -= metrics.boundingRect(0, 0, LeastWidth, 0, Qt::TextWordWrap, Breakable(line)).height();
        if (room < 0 && count >= Least)
            break;
        ++count;
    }
    return count;
}

// Whoever copies a path out of the box wants the one that exists.
void LeaveBreaksBehind(const QMessageBox& box)
{
    QClipboard* const clipboard = QGuiApplication::clipboard();
    QObject::connect(clipboard, &QClipboard::changed, &box, [&box, clipboard](QClipboard::Mode mode) {
        if (!box.isActiveWindow())
            return;
        if (QString text = clipboard->text(mode); text.contains(Break))
            clipboard->setText(text.remove(Break), mode);
    });
}

struct TNews
{
    QMessageBox::Icon Icon;
    QString Title, Sentence;
    QStringList Lines;
    QString Verb = {}; // of the button that agrees; none: there is nothing to ask
    std::function<void()> Agree = {};
};

TMessageBox* MakeBox(const TNews& news, QWidget* window)
{
    const auto button = news.Verb.isEmpty() ? QMessageBox::Ok : QMessageBox::Cancel;
    auto* const box = new TMessageBox(news.Icon, news.Title, button, window ? window->window() : nullptr);
    if (!news.Verb.isEmpty())
        box->addButton(news.Verb, QMessageBox::DestructiveRole);
    box->setDefaultButton(button); // some desktops have "Show Details" before it
    return box;
}

bool IsAgreed(const QMessageBox& box)
{
    return box.buttonRole(box.clickedButton()) == QMessageBox::DestructiveRole;
}

struct TStanding
{
    QPointer<TMessageBox> Box;
    QStringList Lines;
    std::vector<std::function<void()>> Agree;
};

// In the bar, by title, sentence and verb.
QHash<QString, TStanding>& Standing()
{
    static QHash<QString, TStanding> all;
    return all;
}

QString Counted(const QString& sentence, const QStringList& lines)
{
    if (!sentence.startsWith("%1"))
        return sentence;
    return sentence.arg(lines.size() == 1 ? tr("This") : tr("These %1 items").arg(lines.size()));
}

// What comes later joins what stands there, and shares its answer.
void TellInBar(const TNews& news)
{
    const QString key = news.Title + '\n' + news.Sentence + news.Verb;
    TStanding& standing = Standing()[key];
    if (!standing.Box)
        standing = { MakeBox(news, nullptr), {}, {} };
    for (const QString& line : news.Lines)
        if (!standing.Lines.contains(line))
            standing.Lines += line;
    standing.Agree.push_back(news.Agree);
    TMessageBox& box = *standing.Box;
    SetMessageTexts(box, Counted(news.Sentence, standing.Lines), standing.Lines);
    box.OpenInBar([key, &box](const QAbstractButton*) {
        const TStanding answered = Standing().take(key);
        if (IsAgreed(box))
            for (const auto& agree : answered.Agree)
                agree();
    });
}

// An open dialog keeps all clicks from the bar below it, which it may cover, too.
bool IsOpenDialog(const QWidget* window)
{
    return TInnerLoop::IsOpen() && window && window->window() == QApplication::activeModalWidget();
}

void Tell(QWidget* window, const TNews& news)
{
    const bool isAnswer = (TOccasion::IsCommand() && news.Verb.isEmpty()) || IsOpenDialog(window);
    if (!TAskingClose::IsOpen() && !isAnswer)
        return TellInBar(news);
    const std::unique_ptr<TMessageBox> box(MakeBox(news, window));
    SetMessageTexts(*box, Counted(news.Sentence, news.Lines), news.Lines);
    box->WaitForButton();
    if (IsAgreed(*box))
        news.Agree();
}

} // namespace

TMessageBox::TMessageBox(Icon icon, const QString& title, StandardButtons buttons, QWidget* window)
    : QMessageBox(icon, title, {}, buttons, window)
{ }

const QAbstractButton* TMessageBox::WaitForButton()
{
    QApplication::setOverrideCursor(Qt::ArrowCursor); // the command may be showing the hourglass
    WaitForAnswer(*this);
    QApplication::restoreOverrideCursor();
    return clickedButton();
}

void TMessageBox::OpenInBar(const TAnswered& answered, TWorkLine* line)
{
    if (!fLine) {
        fLine = line ? line : new TWorkLine;
        connect(this, &QDialog::finished, this, [this, answered] {
            deleteLater();
            if (answered)
                answered(clickedButton());
        });
    }
    fLine->Ask(*this);
    if (!HasWorkBar() && !isVisible())
        WaitForAnswer(*this);
}

void SetMessageTexts(QMessageBox& box, const QString& sentence, const QStringList& lines)
{
    constexpr qsizetype DetailsShown = 10000; // many more take the window half a second
    const auto first = [&lines](qsizetype count) {
        const qsizetype more = lines.size() - count;
        return lines.first(std::min(count, lines.size()))
            + (more > 0 ? QStringList(QObject::tr("... and %1 more").arg(more)) : QStringList());
    };
    const qsizetype count = LinesShown(box, lines);
    QStringList shown = first(count);
    box.setDetailedText(lines.size() > count ? first(DetailsShown).join('\n') : QString());
    const auto wraps = [&box](const QString& line) { return box.fontMetrics().horizontalAdvance(line) > LeastWidth; };
    if (lines.size() > 1 && std::ranges::any_of(shown, wraps)) // else nobody sees where one ends
        for (QString& line : std::span(shown).first(size_t(count)))
            line = QStringLiteral("\u2022 ") + OneLine(line);
    LeaveBreaksBehind(box);
    box.setTextFormat(Qt::PlainText);
    box.setText(Breakable(sentence));
    box.setInformativeText(Breakable(shown.join('\n')));
    for (QLabel* label : box.findChildren<QLabel*>()) // the box's format holds for its first text only
    {
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(label->wordWrap() || wraps(label->text())); // Qt sees to it when the size is settled already
        if (!label->text().isEmpty()
            && label->text() != box.text()) // else it breaks the details to the width of a short sentence
            label->setMinimumWidth(std::min(LeastWidth, label->fontMetrics().size(0, label->text()).width()));
    }
}

void ShowWarning(QWidget* window, const QString& title, const QString& sentence, const QString& details)
{
    Tell(window, { QMessageBox::Warning, title, sentence, { details } });
}

void ShowInformation(QWidget* window, const QString& title, const QString& sentence, const QString& details)
{
    Tell(window, { QMessageBox::Information, title, sentence, details.split('\n', Qt::SkipEmptyParts) });
}

void ShowNote(QWidget& window, const QString& sentence)
{
    constexpr int Moment = 4000, Edge = 48; // milliseconds; logical pixels
    ReadOut(window, sentence);
    auto* bar = window.findChild<QStatusBar*>(QString(), Qt::FindDirectChildrenOnly);
    if (bar && bar->isVisible())
        return bar->showMessage(OneLine(sentence), Moment);
    const QPoint place = window.mapToGlobal(QPoint(0, window.height() - Edge));
    QToolTip::showText(place, PlainToolTip(OneLine(sentence)), &window, {}, Moment);
}

void ShowFailures(QWidget* window, const QString& title, const QString& sentence, const QStringList& failures)
{
    if (!failures.isEmpty())
        Tell(window, { QMessageBox::Warning, title, sentence, failures });
}

void TakeBackQuestion(const QString& title, const QString& question, const QString& verb,
    const std::function<bool(const QString& line)>& isOver)
{
    const auto standing = Standing().find(title + '\n' + question + verb);
    if (standing == Standing().end() || !standing->Box)
        return;
    if (standing->Lines.removeIf(isOver) == 0 && !standing->Lines.isEmpty())
        return;
    TMessageBox& box = *standing->Box;
    if (standing->Lines.isEmpty())
        return box.reject();
    SetMessageTexts(box, Counted(question, standing->Lines), standing->Lines);
    box.OpenInBar();
}

void TakeBackFailures(const QString& title, const QString& sentence, const QStringList& paths)
{
    TakeBackQuestion(title, sentence, {}, [&paths](const QString& line) {
        return std::ranges::any_of(paths, [&line](const QString& path) { return line.contains(path); });
    });
}

void AskInBar(QWidget* window, const QString& title, const QString& question, const QStringList& lines,
    const QString& verb, const std::function<void()>& agree)
{
    Tell(window, { QMessageBox::Warning, title, question, lines, verb, agree });
}

bool Confirm(
    QWidget* window, const QString& title, const QString& question, const QString& details, const QString& verb)
{
    QMessageBox box(QMessageBox::Warning, title, {}, QMessageBox::Cancel, window);
    SetMessageTexts(box, question, details.split('\n', Qt::SkipEmptyParts));
    const QAbstractButton* agree = box.addButton(verb, QMessageBox::DestructiveRole);
    box.setDefaultButton(QMessageBox::Cancel);
    WaitForAnswer(box);
    return box.clickedButton() == agree;
}

bool MayReplaceFiles(QWidget* window, const QString& title, const QStringList& paths)
{
    QHash<QString, TFileStamp> agreed;
    for (;;) {
        if (const QString first = paths.value(0); !VolumeAnswers(first)) { // also when a question has stood for long
            ShowWarning(window, title, NoAnswerText(first));
            return false;
        }
        const bool isFirst = agreed.isEmpty();
        QStringList asked;
        for (const QString& path : paths)
            if (const TFileStamp stamp = IEStampOfFile(path);
                stamp.Size >= 0 && std::exchange(agreed[path], stamp) != stamp)
                asked += path;
        if (asked.isEmpty())
            return true;
        const QString question = !isFirst ? tr("This has changed meanwhile. Replace it all the same?")
            : asked.size() == 1           ? tr("The file exists already. Replace it?")
                                          : tr("Replace %1 files?").arg(asked.size());
        if (!Confirm(window, title, question, asked.join('\n'), tr("&Replace")))
            return false;
    }
}

bool RunGuarded(QWidget* window, const QString& title, const std::function<void()>& run)
{
    const QPointer<QWidget> parent(window);
    QString reason;
    try {
        run();
        return true;
    } catch (const TStopped&) {
        return false;
    } catch (...) {
        reason = ReasonOf(std::current_exception());
    }
    ShowWarning(parent, title, QObject::tr("\"%1\" could not be done.").arg(title), reason);
    return false;
}

QString OneLine(QString text)
{
    for (QChar& c : text)
        if (c.unicode() < 32 || c == QChar::LineSeparator || c == QChar::ParagraphSeparator)
            c = QLatin1Char(' ');
    return text;
}

// Escaped, a screen reader would speak the markup. After a word joiner, which nobody sees, Qt takes nothing for a tag.
QString PlainToolTip(QString text)
{
    return text.replace(u'<', QStringLiteral("<\u2060")).replace("&lt;", QStringLiteral("&\u2060lt;"));
}

QString MenuText(const QString& text)
{
    return OneLine(text).replace('&', "&&");
}

THourglass::THourglass()
{
    QApplication::setOverrideCursor(Qt::WaitCursor);
}

THourglass::~THourglass()
{
    QApplication::restoreOverrideCursor();
}
