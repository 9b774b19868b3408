#include "editor/document/SavedWork.h"

#include "imaging/io/params/IOParams.h"

namespace {

std::shared_ptr<const TIOParams> CopyOf(const TIOParams& record)
{
    const auto copy = std::make_shared<TIOParams>();
    copy->Assign(record);
    return copy;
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

void TSavedWork::AddMoment()
{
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
    fMoments[size_t(before.fNow)] = before.Now();
    return true;
}

void TSavedWork::Step(bool back, TIOParams& record)
{
    TPicture& left = Picture();
    fNow = std::clamp(fNow + (back ? -1 : 1), 0, int(fMoments.size()) - 1);
    if (&Picture() == &left)
        return;
    left.Record = CopyOf(record);
    record.Assign(*Picture().Record);
}

void TSavedWork::ForgetEdits()
{
    const auto saved = std::ranges::find(fMoments, true, &TMoment::IsInFile);
    fMoments = { saved == fMoments.end() ? Now() : *saved };
    fNow = 0;
    Now().IsInPage = true;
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
    for (TMoment& moment : fMoments)
        moment.IsInPage = &moment == &Now();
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

void TSavedWork::CheckFile(const QString& path)
{
    for (TMoment& moment : fMoments)
        if (TPictureFile& file = moment.Picture->Whole; moment.IsInFile && file.Path() == path)
            moment.IsInFile = file.Find();
}
