// The options of one format, and below them the size that the file will have. It edits the sample's record.
#pragma once

#include "controls/dialogs/formats/FormatOptions.h"
#include "controls/dialogs/formats/SaveSample.h"
#include "platform/BackgroundWork.h"

#include <QTimer>
#include <QWidget>

class QFormLayout;
class QLabel;

class TFormatPanel : public QWidget
{
    Q_OBJECT

public:
    TFormatPanel(TSaveSample sample, bool simplified, QWidget* parent = nullptr);

    int FileType() const { return fFileType; }
    void SetFileType(int fileType);
    void Reload(); // after the record was changed elsewhere
    void SetLockPreview(bool lock); // without the lock, a change starts no trial
    void Preview(); // starts one
    void ForgetPreview();

Q_SIGNALS:
    void OptionChosen(); // by the user
    void OutOfDate(); // is the result before, and no trial follows
    void TrialDone(const TTrialSave& trial);

private:
    QWidget* MakeControl(const TFormatOption& option);
    void OptionsChanged();
    void StartTrial();
    void ShowTrial(const TTrialSave& trial);
    QString SizeText(qint64 bytes) const;

    const TSaveSample fSample;
    const bool fSimplified;
    int fFileType = -1;
    bool fLockPreview = true;
    std::vector<TFormatOption> fOptions; // one for each row of the form
    QFormLayout* fForm;
    QLabel* fSizeLabel;
    QTimer fTrialSoon;
    TBackgroundWork fWork;
};
