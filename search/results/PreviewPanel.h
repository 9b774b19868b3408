// The picture beside the results, with its tool bar. It shows the first selected result.
#pragma once

#include "suite/picture/PictureOptions.h"

#include <QTimer>
#include <QWidget>

class TCommands;
class TPictureView;
class TResultList;

class TPreviewPanel : public QWidget
{
    Q_OBJECT
public:
    TPreviewPanel(TCommands& commands, TResultList& list);
    ~TPreviewPanel() override;

    TPictureView& PreviewImage() const { return *fImage; }
    void Blank(); // until the selection changes or is clicked again

    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void AddCommands(TCommands& commands);
    void FollowOptions();
    void Follow();
    void Load(const QString& path);

    TResultList& fList;
    TPictureOptions fOptions;
    TPictureView* fImage;
    QTimer fFollowSoon;
    bool fKeyRepeats = false; // the user is running through the list
};
