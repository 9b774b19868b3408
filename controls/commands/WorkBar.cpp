#include "controls/commands/WorkBar.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/Spoken.h"
#include "controls/commands/StatusPanel.h"
#include "controls/commands/Translate.h"

#include <QApplication>
#include <QCheckBox>
#include <QDeadlineTimer>
#include <QFrame>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPushButton>
#include <QShortcut>
#include <QTimer>

namespace {

QWidget* WindowAbove(const QWidget& window)
{
    return window.parentWidget() ? window.parentWidget()->window() : nullptr;
}

// The one in use. A dialog only waits for its answer: the bar stays in the window below.
QWidget* WindowForBar(QWidget* before, int leastWidth)
{
    const QWidget* const dialog = TInnerLoop::IsOpen() ? QApplication::activeModalWidget() : nullptr;
    const auto hasRoom = [dialog, leastWidth](const QWidget& window) {
        const bool isOrdinary = window.windowType() == Qt::Window || window.windowType() == Qt::Dialog;
        return isOrdinary && window.isVisible() && &window != dialog && window.width() >= leastWidth;
    };
    for (QWidget* window = QApplication::activeWindow(); window; window = WindowAbove(*window))
        if (hasRoom(*window))
            return window;
    if (before && hasRoom(*before))
        return before;
    const QWidgetList all = QApplication::topLevelWidgets();
    const auto found = std::ranges::find_if(all, [&](const QWidget* window) { return hasRoom(*window); });
    return found == all.end() ? nullptr : *found;
}

QWidget* WindowForBar(QWidget* before)
{
    constexpr int Comfortable = 500;
    QWidget* const window = WindowForBar(before, Comfortable);
    return window ? window : WindowForBar(before, 0);
}

// Its widgets stand below each other where there is no room for them side by side.
void Fold(QWidget& row, int room)
{
    auto* const layout = qobject_cast<QBoxLayout*>(row.layout());
    if (!layout)
        return;
    layout->setDirection(QBoxLayout::LeftToRight);
    layout->activate(); // else it knows only the old widths of the layouts within it
    if (layout->minimumSize().width() > room)
        layout->setDirection(QBoxLayout::TopToBottom);
    layout->activate(); // else what it stands in learns its new height only later
}

class TWorkBar : public QFrame
{
public:
    static TWorkBar& Get()
    {
        static QPointer<TWorkBar> bar;
        if (!bar)
            bar = new TWorkBar;
        return *bar;
    }

    void Add(TWorkLine& line) { fLines->addWidget(&line); }
    void Change()
    {
        Cover();
        UpdateSoon();
    }
    void GiveKeysBack()
    {
        QWidget* const work = fWork && fWork->isVisible() ? fWork.data() : parentWidget();
        if (!work)
            return;
        work->window()->activateWindow();
        work->setFocus();
    }

    void UpdateSoon(int milliseconds = 0) { fUpdate.start(milliseconds); }

    QList<TWorkLine*> Lines() const // the newest last
    {
        QList<TWorkLine*> lines;
        for (int i = 0; i < fLines->count(); ++i)
            lines += static_cast<TWorkLine*>(fLines->itemAt(i)->widget());
        return lines;
    }

protected:
    bool event(QEvent* event) override
    {
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
        if (!isKey || static_cast<QKeyEvent*>(event)->modifiers() == Qt::AltModifier) // a button's own letter
            return QFrame::event(event);
        event->accept(); // who is here doesn't mean the window's commands
        if (event->type() == QEvent::KeyPress)
            Press(static_cast<const QKeyEvent&>(*event));
        return true;
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (object != parentWidget())
            return false;
        if (event->type() == QEvent::WindowStateChange) {
            UpdateSoon();
        } else if (event->type() == QEvent::Resize) {
            Place();
        } else if (event->type() == QEvent::Hide) { // and perhaps it is being deleted
            StandIn(nullptr);
            UpdateSoon();
        }
        return false;
    }

private:
    TWorkBar()
        : fLines(new QVBoxLayout)
        , fCover(new QWidget(this))
    {
        setFrameStyle(StyledPanel | Raised);
        setAutoFillBackground(true);
        setAttribute(Qt::WA_NoMousePropagation);
        auto* const key = new QLabel("F6");
        key->setEnabled(false);
        key->setToolTip(tr("F6 brings the keys here and back"));
        auto* const layout = new QHBoxLayout(this);
        layout->setContentsMargins(8, 2, 8, 2);
        layout->addLayout(fLines);
        layout->addWidget(key);
        fUpdate.setSingleShot(true);
        connect(&fUpdate, &QTimer::timeout, this, &TWorkBar::Update);
        fUncover.setSingleShot(true);
        connect(&fUncover, &QTimer::timeout, this, &TWorkBar::Uncover);
        connect(qApp, &QGuiApplication::focusWindowChanged, this, [this] { UpdateSoon(); });
        connect(new QShortcut(Qt::Key_F6, this), &QShortcut::activated, this, &TWorkBar::TakeKeys);
    }

    void Update()
    {
        constexpr int LookAgain = 50; // milliseconds
        if (IsHandAtWork()) // nothing moves beneath it
            return UpdateSoon(LookAgain);
        QWidget* const window = WindowForBar(parentWidget());
        bool isEmpty = true;
        for (TWorkLine* line : Lines()) {
            const bool isShown = window && line->HasSomethingToShow(window->isFullScreen());
            line->setVisible(isShown);
            isEmpty &= !isShown;
        }
        StandIn(isEmpty ? nullptr : window);
    }

    // It draws, drags, is in a menu or on its way to what it will click.
    bool IsHandAtWork()
    {
        constexpr int Rest = 500; // milliseconds
        const QPoint before = std::exchange(fMouse, QCursor::pos());
        if (fMouse != before || QGuiApplication::mouseButtons() != Qt::NoButton || QApplication::activePopupWidget())
            fRest.setRemainingTime(Rest);
        return !fRest.hasExpired();
    }

    // Who clicks at once means what was there before, also where a line has only moved.
    void Cover()
    {
        constexpr int Reaction = 300; // milliseconds
        fCover->show();
        fCover->raise();
        fUncover.start(Reaction);
    }

    void Uncover()
    {
        fCover->hide();
        for (TWorkLine* line : Lines())
            line->LetAnswer();
    }

    void StandIn(QWidget* window)
    {
        if (QWidget* const before = parentWidget(); before != window) {
            if (before) {
                before->removeEventFilter(this);
                before->setContentsMargins(fMargins);
            }
            setParent(window);
            if (window) {
                window->installEventFilter(this);
                fMargins = window->contentsMargins();
            }
        }
        if (window)
            Place();
    }

    // What fills the window makes room; on a full screen the picture keeps its place.
    void Place()
    {
        QWidget& window = *parentWidget();
        const int rest = sizeHint().width() - fLines->sizeHint().width();
        for (TWorkLine* line : Lines())
            line->Fit(window.width() - rest);
        layout()->activate();
        const int wrapped = heightForWidth(window.width()); // below 0: progress alone has no text that wraps
        const int height = wrapped < 0 ? sizeHint().height() : wrapped;
        window.setContentsMargins(fMargins + QMargins(0, 0, 0, window.isFullScreen() ? 0 : height));
        setGeometry(0, window.height() - height, window.width(), height);
        fCover->resize(size());
        Cover();
        show();
        raise();
    }

    void TakeKeys()
    {
        fWork = QApplication::focusWidget();
        window()->activateWindow(); // they may come from a tool window
        window()->setAttribute(Qt::WA_KeyboardFocusChange); // else nobody sees where they are
        for (TWorkLine* line : Lines())
            if (line->isVisible())
                line->TakeKeys(); // the newest has them in the end
    }

    void Press(const QKeyEvent& key)
    {
        if (key.key() == Qt::Key_Escape || key.key() == Qt::Key_F6)
            return GiveKeysBack();
        auto* const button = qobject_cast<QAbstractButton*>(QApplication::focusWidget());
        if (button && (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter))
            button->click();
    }

    QVBoxLayout* const fLines;
    QWidget* const fCover; // takes the clicks
    QTimer fUpdate, fUncover;
    QPoint fMouse = QCursor::pos();
    QDeadlineTimer fRest;
    QMargins fMargins; // of the window without it
    QPointer<QWidget> fWork; // which had the keys before somebody came
};

} // namespace

TWorkLine::TWorkLine(QWidget* progress)
    : fProgress(progress)
{
    setFocusPolicy(Qt::TabFocus);
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins({});
    setMinimumHeight(2 * fontMetrics().lineSpacing()); // so nothing moves when work asks and goes on
    if (progress)
        row->addWidget(progress);
    TWorkBar::Get().Add(*this);
    hide();
}

TWorkLine::~TWorkLine()
{
    hide();
    TWorkBar::Get().Change();
}

void TWorkLine::hideEvent(QHideEvent*)
{
    if (isAncestorOf(QApplication::focusWidget()) || hasFocus())
        TWorkBar::Get().GiveKeysBack();
}

void TWorkLine::ShowProgress()
{
    fIsProgressShown = true;
    TWorkBar::Get().Change();
}

bool TWorkLine::HasSomethingToShow(bool isFullScreen) const
{
    return fQuestion || (fIsProgressShown && !isFullScreen);
}

void TWorkLine::Fit(int width)
{
    constexpr int Facts = 80; // characters, as of two files to choose from: they say something else when shortened
    if (fQuestion) {
        const QFontMetrics metrics = fDetails->fontMetrics();
        const int whole = std::min(metrics.horizontalAdvance(fDetails->text()), Facts * metrics.averageCharWidth());
        fDetails->setMinimumWidth(std::min(whole, width));
    }
    for (QWidget* row : { fProgress, fControls, fQuestion })
        if (row)
            Fold(*row, width);
    layout()->activate();
}

void TWorkLine::TakeKeys()
{
    if (fFirst && fFirst->isEnabled())
        fFirst->setFocus(Qt::TabFocusReason);
    else
        setFocus(Qt::TabFocusReason);
}

void TWorkLine::Ask(QMessageBox& box)
{
    if (fBox != &box) {
        if (fQuestion)
            EndQuestion();
        fBox = &box;
        MakeQuestion();
        const auto end = [this, question = fQuestion] {
            if (question == fQuestion)
                EndQuestion();
        };
        connect(&box, &QDialog::finished, this, end);
        connect(&box, &QObject::destroyed, this, end);
    }
    fIsSeen = false;
    const QStringList details = box.informativeText().split('\n', Qt::SkipEmptyParts);
    fSentence->setText(OneLine(box.windowTitle() + ": " + box.text()));
    fDetails->SetText(details.join("   "));
    fDetails->setVisible(!details.isEmpty());
    TWorkBar::Get().Change();
    setAccessibleName(box.text() + '\n' + box.informativeText());
    ReadOut(*this, accessibleName());
}

// Copies the box's buttons: that answers as if it had been open itself.
void TWorkLine::MakeQuestion()
{
    constexpr int LeastText = 200;
    fQuestion = new QWidget;
    auto* const texts = new QVBoxLayout;
    texts->setSpacing(0);
    texts->addWidget(fSentence = new QLabel);
    fSentence->setTextFormat(Qt::PlainText);
    fSentence->setWordWrap(true);
    fSentence->setMinimumWidth(LeastText);
    texts->addWidget(fDetails = new TStatusPanel);
    fControls = new QWidget;
    auto* const buttons = new QHBoxLayout(fControls);
    buttons->setContentsMargins({});
    buttons->addStretch();
    if (QCheckBox* const original = fBox->checkBox()) {
        auto* const check = new QCheckBox(original->text().remove('&'));
        connect(check, &QCheckBox::toggled, original, &QCheckBox::setChecked);
        buttons->addWidget(check);
    }
    QList<QAbstractButton*> originals = fBox->buttons();
    if (!fBox->detailedText().isEmpty()) // the box itself has a button for it, which shows nothing here
        originals.removeIf(
            [this](QAbstractButton* button) { return fBox->buttonRole(button) == QMessageBox::ActionRole; });
    std::ranges::stable_partition(
        originals, [this](QAbstractButton* button) { return fBox->buttonRole(button) != QMessageBox::RejectRole; });
    if (fBox->icon() != QMessageBox::Question) {
        auto* const details = new QPushButton(tr("Details"));
        connect(details, &QAbstractButton::clicked, fBox, [box = fBox.data()] { WaitForAnswer(*box); });
        buttons->addWidget(details);
    }
    for (QAbstractButton* original : std::as_const(originals)) {
        auto* const button = new QPushButton(original->text().remove('&')); // its letter is one that is free here
        button->setAutoDefault(false);
        connect(button, &QAbstractButton::clicked, original, &QAbstractButton::click);
        buttons->addWidget(button);
        if (original == fBox->defaultButton() || !fFirst)
            fFirst = button;
    }
    for (QAbstractButton* button : fControls->findChildren<QAbstractButton*>())
        button->setFocusPolicy(Qt::TabFocus);
    fControls->setEnabled(false);
    auto* const row = new QHBoxLayout(fQuestion);
    row->setContentsMargins({});
    row->addLayout(texts, 1);
    row->addWidget(fControls);
    layout()->addWidget(fQuestion);
    if (fProgress)
        fProgress->hide();
    fIsProgressShown = fProgress; // from now on
}

void TWorkLine::LetAnswer()
{
    fIsSeen |= isVisible() && window()->windowHandle()->isExposed(); // not while the window is minimised
    if (fQuestion && fIsSeen)
        fControls->setEnabled(true);
    if (hasFocus())
        TakeKeys();
}

void TWorkLine::EndQuestion()
{
    if (isAncestorOf(QApplication::focusWidget()))
        setFocus(); // the next question may follow
    fBox = nullptr;
    fFirst = nullptr;
    fControls = nullptr;
    fQuestion->hide();
    std::exchange(fQuestion, nullptr)->deleteLater();
    if (fProgress)
        fProgress->show();
    else
        deleteLater();
    TWorkBar::Get().Change();
}

QMessageBox* TWorkLine::UnseenNews() const
{
    return fQuestion && !fProgress && !fIsSeen ? fBox.data() : nullptr;
}

void TellUnseenNews()
{
    QList<QPointer<QMessageBox>> unseen;
    for (const TWorkLine* line : TWorkBar::Get().Lines())
        unseen += line->UnseenNews();
    for (const auto& box : unseen)
        if (box && box->icon() != QMessageBox::Information) // what is no failure holds nobody up
            WaitForAnswer(*box);
}

bool HasWorkBar()
{
    return WindowForBar(nullptr);
}
