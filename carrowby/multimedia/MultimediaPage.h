// The file that another program plays alongside a show: its page, and its start.
#pragma once

#include <QWidget>

class TCheckOption;
class TTextOption;

class TMultimediaPage : public QWidget
{
    Q_OBJECT
public:
    TMultimediaPage(TCheckOption& setMultimedia, TTextOption& mediaFile);

    void StartMultimediaFile(); // once, until the show has stopped
    void ShowStopped() { fMultimediaLaunched = false; }

private:
    void BrowseMultimediaClick();

    TCheckOption& fSetMultimedia;
    TTextOption& fMediaFile;
    bool fMultimediaLaunched = false;
};
