// The picture beside the details list, with its tool bar. It follows the list's selection.
#pragma once

#include <QTimer>
#include <QWidget>

class QKeyEvent;
class QToolBar;
class TBrowsingPanes;
class TPictureView;

class TPreview : public QWidget
{
    Q_OBJECT
public:
    explicit TPreview(TBrowsingPanes& panes); // which take it as their first tab

    TPictureView& Picture() const { return *fPicture; }
    QToolBar& Bar() const { return *fBar; }

    void SetCovered(bool covered); // by the full view: it loads nothing meanwhile
    void ShowInstead(const std::optional<QString>& path); // of the selection; empty: nothing; absent: that again
    void Dismiss(); // until the selection changes or is clicked again

    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void FollowSoon();
    void Follow();
    QString NoteInsteadOfPicture() const; // empty when there is one to show
    void Load(const QString& path);
    void Escape();
    void ListKey(const QKeyEvent& event);
    bool PictureKeyDown(QKeyEvent& event);

    TBrowsingPanes& fPanes;
    QToolBar* fBar;
    TPictureView* fPicture;
    QTimer fFollowSoon;
    QString fDismissed;
    std::optional<QString> fInstead;
    bool fPainted = false; // it has the size that the desktop gives it
    bool fCovered = false;
    bool fKeyRepeats = false; // the user is running through the list
};
