// Converts pictures without a window, on any thread. A failure throws with the reason and leaves the target as it was.
#pragma once

#include "editor/batch/BatchJob.h"
#include "imaging/io/metadata/StoredImage.h"

#include <atomic>

class TIEMultiBitmap;
class TSafeFile;
class TZidarUdIO;

struct TConversionTarget
{
    QString Path;
    bool IsRenamed = false; // its own name belongs to another picture of the run, or was taken during it
    TFileStamp Replaced = {}; // the file that has the name, as it was when the user agreed
    TIESavedFile Written = {};
    QStringList Taken = {}; // names that it would have, but for other sources of the run

    bool Replaces() const { return Replaced.Size >= 0; }
};

// A file, the frames of a document, or one picture of it.
struct TConversionSource
{
    QString File = {}; // with a picture: that it was read from, which may hold more of its colors
    std::unique_ptr<TIEMultiBitmap> Frames = {};
    std::unique_ptr<TZidarUdIO> Image = {};
    int FrameCount = 1; // of which the image is one
};

// One for each source, in their order. No two are the same file, and none is another source.
// `lost` are those sources, read earlier, whose files hold other pictures now: they aren't replaced either.
std::vector<TConversionTarget> ConversionTargets(
    const QStringList& sources, const TBatchOutput& output, const QStringList& lost = {});

bool KeepsAllFrames(const QString& source, const TBatchOutput& output);

bool LosesDrawings(const QString& source, const QString& target); // a PDF file, of which only pixels would replace it
void CheckKeepsDrawings(const QString& source, const QString& target); // throws then

class TConversion
{
public:
    TConversion(const TBatchJob& job, const std::atomic<bool>& stop);

    // Answers what the target lacks. Where it was to replace nothing and somebody has taken its name since, it gets
    // another.
    [[nodiscard]] QString Convert(TConversionSource& source, TConversionTarget& target) const;
    bool Keeps(const QString& source, const TConversionTarget& target) const; // the file as it is, in its place

private:
    bool LeavesPixels() const;
    QString ConvertFile(const QString& source, TConversionTarget& target) const;
    QString ConvertFrames(TIEMultiBitmap& frames, TConversionTarget& target) const;
    QString ConvertImage(TZidarUdIO& image, int frameCount, TConversionTarget& target) const;
    void ApplySteps(TZidarUdIO& image) const;
    QString OtherCompression(const QString& target) const; // than was chosen
    [[nodiscard]] bool Copy(const QString& source, TIOParams& record, TConversionTarget& target) const;
    void SaveAs(TConversionTarget& target, const std::function<void(TSafeFile&)>& write) const;
    template <typename THub> void SaveAs(THub& hub, TConversionTarget& target) const;
    template <typename THub, typename TWork> void Attempt(THub& hub, const TWork& work) const;

    const TBatchJob& fJob;
    const std::atomic<bool>& fStop;
};
