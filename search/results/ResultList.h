// The list of results, and its selection as the commands see it.
#pragma once

#include "controls/commands/SelectedFiles.h"
#include "controls/files/list/FileList.h"

class TResultModel;

class TResultList : public TDetailsList, public TSelectedFiles
{
    Q_OBJECT
public:
    TResultList();

    TResultModel& Results() const { return *fResults; }
    void SelectFirst(); // of a new search
    void SelectAllImages();
    void Step(int direction); // to the neighbour of the first selected

    QStringList SelectedPaths() const override { return TDetailsList::SelectedPaths(); }
    QList<TFile> SelectedFiles() const override { return TDetailsList::SelectedFiles(); }
    int SelectedCount() const override { return TDetailsList::SelectedCount(); }
    QString SelectedPath() const override { return TDetailsList::SelectedPath(); }

protected:
    void ShowNewOrder() override;
    void focusInEvent(QFocusEvent* event) override;

private:
    void EnsureResultSelection();

    TResultModel* fResults;
    QString fFirst; // nobody has chosen it
};
