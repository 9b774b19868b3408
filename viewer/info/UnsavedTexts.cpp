// What was typed into the information window goes with its picture until it is saved or given up.
#include "controls/commands/Messages.h"
#include "controls/widgets/ProgressWindow.h"
#include "suite/metadata/ImageRecord.h"
#include "viewer/info/ImageInfoForm.h"
#include "viewer/info/MetadataGrid.h"

#include <QPushButton>
#include <QTabWidget>

void TImageInfoForm::Leave()
{
    TTyped typed { fFile, {} };
    for (TMetadataGrid* grid : { fExif, fIptc }) {
        grid->EndEditing();
        typed.Texts.merge(grid->EditedCells());
    }
    if (!typed.Texts.empty())
        fLeft.push_back(std::move(typed));
    Ask();
}

void TImageInfoForm::Keep(TTyped typed)
{
    fLeft.push_back(std::move(typed));
    TakeBack();
    Ask();
}

void TImageInfoForm::TakeBack()
{
    const auto isShown = [this](TTyped& typed) {
        return typed.File.Path() == Path() && typed.File.FindForMetadata() && typed.File.Path() == Path();
    };
    const auto shown = std::ranges::stable_partition(fLeft, std::not_fn(isShown));
    if (shown.empty())
        return;
    TMetadataEdit texts;
    for (TTyped& typed : shown) // the last is the newest
        for (const auto& [label, text] : typed.Texts)
            texts[label] = text;
    fLeft.erase(shown.begin(), shown.end());
    for (TMetadataGrid* grid : { fExif, fIptc }) {
        grid->ShowRecord(fRecord->Params(), true);
        grid->Edit(texts);
    }
    const bool returns = std::exchange(fReturns, false);
    Ask();
    if (!returns)
        return;
    fPages->setCurrentIndex(fExif->IsEdited() ? pgEXIF : pgIPTC);
    activateWindow(); // else the next key would reach the list of files
    ActiveGrid()->setFocus();
}

// One question for all, which leaves the keys to the work.
void TImageInfoForm::Ask()
{
    delete fQuestion;
    if (fLeft.empty() || fIsSettling || fReturns)
        return;
    fQuestion = NewQuestion();
    const auto answered = [this, question = fQuestion](const QAbstractButton*) {
        const auto settle = [this, answer = question->standardButton(question->clickedButton())] { Settle(answer); };
        QMetaObject::invokeMethod(this, settle, Qt::QueuedConnection);
    };
    fQuestion->OpenInBar(answered);
}

TMessageBox* TImageInfoForm::NewQuestion()
{
    auto* box = new TMessageBox(QMessageBox::Question, windowTitle(),
        QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel, parentWidget());
    QStringList paths;
    for (const TTyped& typed : fLeft)
        paths += OneLine(typed.File.Path());
    paths.removeDuplicates();
    SetMessageTexts(*box,
        paths.size() == 1 ? tr("Save what you changed in the information of this image?")
                          : tr("Save what you changed in the information of these images?"),
        paths);
    box->button(QMessageBox::Save)->setText(tr("&Save"));
    box->button(QMessageBox::Discard)->setText(tr("&Discard"));
    box->button(QMessageBox::Cancel)->setText(tr("&Back to Editing"));
    box->setDefaultButton(QMessageBox::Save);
    return box;
}

void TImageInfoForm::Settle(int answer)
{
    fReturns = true; // unless all is settled
    if (answer == QMessageBox::Save)
        for (TTyped& typed : std::exchange(fLeft, {}))
            Save(std::move(typed), tr("The changes could not be saved."));
    else if (answer == QMessageBox::Discard)
        fLeft.clear();
    TakeBack();
    fReturns &= !fLeft.empty();
    if (fReturns)
        Q_EMIT WantsBack(fLeft.back().File.Path());
}

bool TImageInfoForm::SettleAll()
{
    if (fIsSettling)
        return false;
    const auto finish = [this] {
        if (fWriting > 0)
            FinishQuietWork(); // what can't be written is kept
    };
    finish();
    if (IsEdited()) {
        const QScopedValueRollback settling(fIsSettling, true);
        Leave();
        const std::unique_ptr<TMessageBox> question(NewQuestion());
        question->WaitForButton();
        for (TMetadataGrid* grid : { fExif, fIptc }) // what was typed could be seen until then
            grid->ShowRecord(fRecord->Params(), false);
        Settle(question->standardButton(question->clickedButton()));
        finish();
    }
    Ask();
    return !IsEdited();
}
