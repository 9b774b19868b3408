// What work tells and asks while people go on stands in one bar at the lower edge of the window in use: a line for each
// work, its text on the left and its buttons on the right. No key goes there unless somebody does, with F6; a click
// leaves the keys where they are, and counts only when the person can have seen what it hits.
#pragma once

#include <QPointer>
#include <QWidget>

class QAbstractButton;
class QLabel;
class QMessageBox;
class TStatusPanel;

// In the bar as long as it lives and has something to show.
class TWorkLine : public QWidget
{
public:
    explicit TWorkLine(QWidget* progress = nullptr); // which it takes over
    ~TWorkLine() override;

    void ShowProgress(); // from now on
    // Shows the texts and buttons of the box instead, until that is answered or deleted; then a line without progress
    // goes. Again with the same box: its texts have changed.
    void Ask(QMessageBox& box);
    QMessageBox* Box() const { return fBox; }

    // For the bar
    bool HasSomethingToShow(bool isFullScreen) const; // there progress would only cover the picture
    void Fit(int width);
    void TakeKeys();
    void LetAnswer(); // if the person can have seen what it asks
    QMessageBox* UnseenNews() const; // of work that has ended

protected:
    void hideEvent(QHideEvent* event) override;

private:
    void MakeQuestion();
    void EndQuestion();

    QWidget* const fProgress;
    bool fIsProgressShown = false;
    bool fIsSeen = false; // what it shows now
    QPointer<QMessageBox> fBox;
    QWidget *fQuestion = nullptr, *fControls = nullptr;
    QLabel* fSentence = nullptr;
    TStatusPanel* fDetails = nullptr;
    QAbstractButton* fFirst = nullptr; // of the question's buttons, for whoever comes by keyboard
};

void TellUnseenNews(); // with dialogs, before the window closes
[[nodiscard]] bool HasWorkBar(); // some window is open that it can stand in
