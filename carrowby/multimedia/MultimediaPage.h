// The file that another program plays alongside a show: its page, and its start.
#pragma once

#include <QWidget>

class TShow;
struct TCarrowbyOptions;

class TMultimediaPage : public QWidget
{
    Q_OBJECT
public:
    TMultimediaPage(TCarrowbyOptions& options, const TShow& show);

private:
    void BrowseMultimediaClick();
    void StartMultimediaFile(); // once, until the show has stopped

    TCarrowbyOptions& fOptions;
    bool fMultimediaLaunched = false;
};
