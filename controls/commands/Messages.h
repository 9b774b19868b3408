// How commands speak to the user: a plain sentence, then the path and the reason. Nothing in them is read as markup.
// What answers a command (Occasion.h) is a dialog, which is read when the call returns. What comes later stands in the
// bar (WorkBar.h), where it joins what the same sentence has told already.
#pragma once

#include <QMessageBox>
#include <QPointer>

#include <functional>

class TWorkLine;

void ShowWarning(QWidget* window, const QString& title, const QString& sentence, const QString& details = {});
void ShowInformation(QWidget* window, const QString& title, const QString& sentence, const QString& details = {});
// One message for all that went wrong in work over many files; none when the list is empty.
void ShowFailures(QWidget* window, const QString& title, const QString& sentence, const QStringList& failures);
// The same work has succeeded since: what stands in the bar of these files, or names none, goes.
void TakeBackFailures(const QString& title, const QString& sentence, const QStringList& paths);

// What work asks about single files: one question for all that come until the answer. When that is `verb`, `agree` runs
// for each of them. "%1" at its beginning becomes "This" or "These 6 items".
void AskInBar(QWidget* window, const QString& title, const QString& question, const QStringList& lines,
    const QString& verb, const std::function<void()>& agree);
// Of these lines nothing needs to be asked any more.
void TakeBackQuestion(const QString& title, const QString& question, const QString& verb,
    const std::function<bool(const QString& line)>& isOver);

// One line for a moment, in the status bar or at the window's lower edge: the answer of a command whose work nothing
// else shows. An empty one takes the last away.
void ShowNote(QWidget& window, const QString& sentence);

// Before what can't be undone. `verb` is the caption of the button that agrees; Cancel is the default.
[[nodiscard]] bool Confirm(
    QWidget* window, const QString& title, const QString& question, const QString& details, const QString& verb);

// Asks before files are replaced, if some of these exist. Agreed is only to those that were there when it was asked.
[[nodiscard]] bool MayReplaceFiles(QWidget* window, const QString& title, const QStringList& paths);

// For boxes with buttons of their own. Of many lines the first ones are shown, and all on request.
void SetMessageTexts(QMessageBox& box, const QString& sentence, const QStringList& lines = {});

// A question with buttons of its own.
class TMessageBox : public QMessageBox
{
public:
    using TAnswered = std::function<void(const QAbstractButton* clicked)>;

    TMessageBox(Icon icon, const QString& title, StandardButtons buttons, QWidget* window);

    const QAbstractButton* WaitForButton(); // a dialog, which a command opens before it begins
    // What work asks, in its own line of the bar or a new one; a dialog where no window is open for the bar. The box
    // deletes itself when it's answered. Again: its texts have changed.
    void OpenInBar(const TAnswered& answered = {}, TWorkLine* line = nullptr);

private:
    QPointer<TWorkLine> fLine;
};

// An exception ends `run` with a message, unless the user has stopped it, and the answer is false.
bool RunGuarded(QWidget* window, const QString& title, const std::function<void()>& run);

QString OneLine(QString text); // names of files may hold line breaks
QString PlainToolTip(QString text);
QString MenuText(const QString& text); // one line, and "&" stands for itself

// The waiting cursor, as long as it lives.
struct THourglass
{
    THourglass();
    ~THourglass();
    THourglass(const THourglass&) = delete;
    THourglass& operator=(const THourglass&) = delete;
};
