// What of a document's work is saved, and where. Undo and redo lead from one moment to another; each knows itself which
// picture it shows, and whether that one's files hold it.
#pragma once

#include "editor/document/FileRoom.h"
#include "suite/metadata/PictureFile.h"

#include <memory>
#include <vector>

class TIOParams;

class TSavedWork
{
public:
    struct TPicture // with all its edits, until another one takes its place
    {
        QString Name; // while it has no file
        TPictureFile File;
        TPictureFile Whole; // that holds all of what counts as saved. Another one, where `File` has no room for it
        TPictureFile Source; // that holds all of it: it was read from there, or copied to it. None: it was replaced
        TFileRoom FirstRoom; // in the file that was opened
        TFileRoom Room; // in the one that it was saved as
        std::shared_ptr<const TIOParams> Record; // while another one is shown
    };

    TPicture& Picture() { return *Now().Picture; }
    const TPicture& Picture() const { return *Now().Picture; }
    QString Name() const; // its path, or the one that it has without a file
    bool IsSaved() const { return Now().IsInFile; }
    bool IsInPage() const { return Now().IsInPage; } // of a document that has several
    bool IsPage() const { return Now().IsPage; } // as it came into the view
    int Moment() const { return fNow; } // each undo entry leads to a later one

    [[nodiscard]] bool FindFile(); // false: it is gone, or it holds another picture now
    QString FindSource(); // empty: it doesn't hold what is shown, or no more
    void Follow(const TFileMoves& moves);

    // ---- Edits
    void AddMoment(const TIOParams& record); // by an undo entry, before its edit. Redo leads nowhere then
    void Change(); // without one
    void ChangeAll(); // what undo leads to, too
    void BecomeNew(const QString& name, const TIOParams& oldRecord); // another picture, which is shown from now on
    bool HasAddedSince(const TSavedWork& before); // an edit, which may have told of its change first
    void Step(bool back, TIOParams& record); // which belongs to the picture that is shown
    void ForgetEdits(); // what is shown comes from elsewhere, and the undo list is empty

    // ---- What is shown is stored now, and no other moment of this picture
    void SaveAs(const QString& path, const TIESavedFile& written, bool isCopied);
    void CountAsSaved(bool isWhole); // in its file. Where it isn't, another one may still hold all of it
    void CountAsRead(bool isWhole); // from there
    void CountAsInPage(); // with all the edits that led here: undo and redo among them change the page, too
    void CheckFile(const QString& path); // where another picture may have taken the place of one of these
    void LoseFile(const QString& path); // where one has

private:
    struct TMoment
    {
        std::shared_ptr<TPicture> Picture;
        bool IsInFile = false, IsInSource = false, IsInPage = false, IsPage = false;
        QSize Resolution = {}; // in the record, since it was left
    };
    void CountAsIn(const TPictureFile& file);
    TMoment& Now() { return fMoments[size_t(fNow)]; }
    const TMoment& Now() const { return fMoments[size_t(fNow)]; }

    std::vector<TMoment> fMoments { { std::make_shared<TPicture>(), true } };
    int fNow = 0;
};
