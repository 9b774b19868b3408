#include "controls/commands/MovedFiles.h"
#include "imaging/processing/engine/OperationCodes.h"
#include "imaging/view/Clipboard.h"
#include "tests/editor/MainFormFixture.h"

#include <random>

namespace {

struct SavedWork : TMainFormTest
{
    static constexpr int PhotoWidth = 40; // no other picture has it

    TIEBitmap NewPicture(int width)
    {
        TIEBitmap picture = NoisyPicture(width, 20);
        picture.Scanline(0)[0] = ++fMark;
        return picture;
    }

    void Edit()
    {
        Frame.Edit("Edit", [&](TZidarUdProc& proc) {
            proc.ProcessWholeImage("Edit", { ieopUnknown, iehpInStep }, ietUnknown,
                [&](TIEBitmap& picture) { picture.Scanline(0)[0] = ++fMark; });
        });
    }

    void Paste()
    {
        ASSERT_TRUE(IECopyBitmapToClipboard(NewPicture(30)));
        Run("PastetoRect1");
    }

    void Rename(const QString& name)
    {
        const QString before = Document().FileName(), after = Folder.Path(name);
        if (QFile::rename(before, after))
            MovedFiles().Tell({ { before, after } });
        QCoreApplication::processEvents();
    }

    bool IsIn(const QString& path) const
    {
        TZidarUdIO file;
        return QFile::exists(path) && file.LoadFromFile(path) && SamePicture(*file.IEBitmap(), Image());
    }

private:
    uint8_t fMark = 0;
};

TEST_F(SavedWork, IsWhatTheFileHoldsAfterAnySeriesOfStepsAndNothingElse)
{
    const auto describe = [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.EXIF_Model = "Box";
    };
    Messages.Answer = "Replace";
    for (unsigned seed = 0; seed < 4; ++seed) {
        std::mt19937 random(seed);
        Frame.OpenImageFile(Write("a.png", NewPicture(PhotoWidth), describe));
        QString steps = QString::number(seed);
        for (int step = 0; step < 25; ++step) {
            const QString name = QString("%1.png").arg("abc"[random() % 3]);
            const std::pair<QString, std::function<void()>> all[] = {
                { "edit", [&] { Edit(); } },
                { "edit", [&] { Edit(); } },
                { "undo", [&] { Run("Undo1"); } },
                { "undo", [&] { Run("Undo1"); } },
                { "undo", [&] { Run("Undo1"); } },
                { "redo", [&] { Run("Redo1"); } },
                { "redo", [&] { Run("Redo1"); } },
                { "save " + name, [&] { SaveAs(name); } },
                { "save " + name, [&] { SaveAs(name); } },
                { "paste", [&] { Paste(); } },
                { "rename", [&] { Rename(QString("%1.png").arg(step)); } },
            };
            const auto& [what, run] = all[random() % std::size(all)];
            steps += ", " + what;
            SCOPED_TRACE(steps.toStdString());
            run();
            ASSERT_EQ(Document().HasUnsavedWork(), !IsIn(Document().FileName()));
            const QString asShown = Document().FileAsShown();
            ASSERT_TRUE(asShown.isEmpty() || IsIn(asShown));
            ASSERT_EQ(Document().IO().Params().EXIF_Model, Image().Width() == PhotoWidth ? "Box" : "");
        }
    }
}

} // namespace
