// The file that another program plays alongside a show: its page, and its start.
#pragma once

#include <QDeadlineTimer>
#include <QWidget>

class TShow;
struct TCarrowbyOptions;

class TMultimediaPage : public QWidget
{
    Q_OBJECT
public:
    TMultimediaPage(TCarrowbyOptions& options, const TShow& show);

    // Whether a new window is that of the player which was started last. True once.
    bool PlayerComes() { return !std::exchange(fPlayerComes, {}).hasExpired(); }

private:
    void BrowseMultimediaClick();
    void StartMultimediaFile(); // once, until the show has stopped
    void TellSilence(); // unless the show runs

    TCarrowbyOptions& fOptions;
    const TShow& fShow;
    bool fMultimediaLaunched = false;
    QString fUnplayed; // the name of a file for which no program started
    QDeadlineTimer fPlayerComes;
};
