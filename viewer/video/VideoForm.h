// The window that plays a video.
#pragma once

#include "controls/commands/Commands.h"
#include "controls/video/VideoPlayer.h"

#include <QDialog>

class QLabel;
class TSelectedFiles;

class TVideoForm : public QDialog
{
    Q_OBJECT
public:
    explicit TVideoForm(QWidget* owner);

    void Open(const QString& path); // blocks the other windows, and begins to play
    void done(int result) override;

    TCommands& Commands() { return fCommands; }
    TIEVideoPlayer& Player() { return fPlayer; }

private:
    void PlayButtonClick();
    void FitToVideo(QSize size);
    void ShowProblem(const QString& reason);

    TCommands fCommands;
    TZidarUdView* fPicture;
    QLabel* fProblem;
    TIEVideoPlayer fPlayer;
    QString fPath;
};

TVideoForm& GetVideoForm(QWidget& owner);
void AddVideoCommands(TCommands& commands, const TSelectedFiles& files); // the menu "Video1" with "Play1"
