// The window: the pages of criteria above, the results with their preview below.
#pragma once

#include "controls/commands/Commands.h"
#include "search/results/SearchRun.h"
#include "suite/program/Program.h"

class QProgressBar;
class QPushButton;
class QSplitter;
class QTabWidget;
class TPreviewPanel;
class TResultList;

class TSearchFilesForm : public TProgramForm
{
    Q_OBJECT
public:
    TSearchFilesForm();
    ~TSearchFilesForm() override;

    void Start(const QStringList& arguments) override;
    void OpenAgain(const QStringList& arguments) override;
    void SaveSettings() override;

    TCommands& Commands() { return fCommands; }
    TResultList& SearchResult() const { return *fSearchResult; }
    TPreviewPanel& PreviewPanel() const { return *fPreviewPanel; }
    bool Busy() const { return fSearch.Busy(); }

protected:
    bool FormCloseQuery() override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void MakeMenus();
    QWidget* MakeTopPanel();
    QWidget* MakeResultPanel();
    void TakeLocation(const QStringList& arguments);
    void BeginTyping();

    void Button_FindClick();
    void Button_ResetClick();
    void ShowRestrictingPages();
    void HandleSearchBegin();
    void HandleSearchFinish();
    bool HasTypedOn() const;
    void SelectFirstResult();
    void ShowSearching();

    TCommands fCommands;
    TResultList* fSearchResult;
    TPreviewPanel* fPreviewPanel;
    TSearchRun fSearch;
    QTabWidget* fPageControl;
    QWidget* fRulePanel;
    QPushButton *fButton_Find, *fButton_Stop;
    QProgressBar* fActivityIndicator;
    QSplitter* fSplitter;
    int fCommandsWhenAsked = 0;
};
