#include "editor/document/SavedWork.h"

#include "imaging/io/params/IOParams.h"

namespace {

std::shared_ptr<const TIOParams> CopyOf(const TIOParams& record)
{
    const auto copy = std::make_shared<TIOParams>();
    copy->Assign(record);
    return copy;
}

QSize ResolutionOf(const TIOParams& record)
{
    return { record.DpiX, record.DpiY };
}

} // namespace

QString TSavedWork::Name() const
{
    return Picture().File.Path().isEmpty() ? Picture().Name : Picture().File.Path();
}

// ---- Its files

bool TSavedWork::FindFile()
{
    std::ignore = Picture().Source.Find(); // it may have the same new name
    return Picture().File.Find();
}

QString TSavedWork::FindSource()
{
    TPictureFile& source = Picture().Source;
    return Now().IsInSource && source.Find() ? source.Path() : QString();
}

void TSavedWork::Follow(const TFileMoves& moves)
{
    for (const TMoment& moment : fMoments)
        for (TPictureFile* file : { &moment.Picture->File, &moment.Picture->Whole, &moment.Picture->Source })
            file->Follow(moves);
}

// ---- Edits

void TSavedWork::AddMoment(const TIOParams& record)
{
    Now().Resolution = ResolutionOf(record);
    fMoments.resize(size_t(++fNow));
    fMoments.push_back({ fMoments.back().Picture });
}

void TSavedWork::Change()
{
    Now() = { Now().Picture };
}

void TSavedWork::ChangeAll()
{
    for (TMoment& moment : fMoments)
        moment.IsInFile = moment.IsInSource = false;
}

void TSavedWork::BecomeNew(const QString& name, const TIOParams& oldRecord)
{
    Picture().Record = CopyOf(oldRecord);
    Now() = { std::make_shared<TPicture>() };
    Picture().Name = name;
}

bool TSavedWork::HasAddedSince(const TSavedWork& before)
{
    if (fNow <= before.fNow)
        return false;
    TMoment& left = fMoments[size_t(before.fNow)];
    const QSize resolution = left.Resolution;
    left = before.Now();
    left.Resolution = resolution;
    return true;
}

void TSavedWork::Step(bool back, TIOParams& record)
{
    TMoment& left = Now();
    left.Resolution = ResolutionOf(record);
    fNow = std::clamp(fNow + (back ? -1 : 1), 0, int(fMoments.size()) - 1);
    if (Now().Picture != left.Picture) {
        left.Picture->Record = CopyOf(record);
        record.Assign(*Picture().Record);
    }
    if (const QSize resolution = Now().Resolution; resolution != ResolutionOf(record))
        record.UpdateDpi(resolution.width(), resolution.height());
}

void TSavedWork::ForgetEdits()
{
    while (!IsInPage() && fNow > 0) // the page was left without these
        --fNow;
    fMoments = { Now() };
    fNow = 0;
    Now().IsInPage = Now().IsPage = true;
}

// ---- Saved

void TSavedWork::CountAsIn(const TPictureFile& file)
{
    for (TMoment& moment : fMoments)
        moment.IsInFile &= moment.Picture != Now().Picture;
    Picture().Whole = file;
    Now().IsInFile = true;
}

void TSavedWork::CountAsSaved(bool isWhole)
{
    if (isWhole)
        CountAsIn(Picture().File);
}

void TSavedWork::CountAsRead(bool isWhole)
{
    CheckFile(Picture().File.Path());
    CountAsIn(Picture().Source = Picture().File);
    Now().IsInSource = isWhole;
}

void TSavedWork::CountAsInPage()
{
    for (int moment = 0; moment <= fNow; ++moment)
        fMoments[size_t(moment)].IsInPage = true;
}

void TSavedWork::SaveAs(const QString& path, const TIESavedFile& written, bool isCopied)
{
    TPicture& picture = Picture();
    if (!IsSaved() && !FindSource().isEmpty()) // undo has led back to it
        CountAsIn(picture.Source);
    picture.File = TPictureFile(path, written);
    if (isCopied)
        picture.Source = picture.File;
    else if (picture.Source.Path() == path)
        picture.Source = {};
    CheckFile(path);
}

void TSavedWork::LoseFile(const QString& path)
{
    for (TMoment& moment : fMoments) {
        moment.IsInFile &= moment.Picture->Whole.Path() != path;
        moment.IsInSource &= moment.Picture->Source.Path() != path;
    }
}

void TSavedWork::CheckFile(const QString& path)
{
    for (TMoment& moment : fMoments)
        if (TPictureFile& file = moment.Picture->Whole; moment.IsInFile && file.Path() == path)
            moment.IsInFile = file.Find();
}
