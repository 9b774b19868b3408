// The mouse tools of the left bar. A tool is one row and becomes a command; one of them is chosen for all documents.
#pragma once

#include "editor/workspace/Workspace.h"

struct TEditorTool
{
    QByteArray Name;
    QString Text;
    const char* Icon = "";
    TWorkspace::TEdit Apply = {}; // sets the view up; also whenever a document becomes the active one
    QString Hint = {};
    QByteArray Menu = {}; // for a right click on its button
    bool ShowsPanel = false; // that of layers and brushes
    bool AllowsNavigator = true;
    bool PopsUp = true; // the view's context menu
};

class TToolSwitch : public QObject
{
    Q_OBJECT
public:
    static constexpr char FirstTool[] = "MakeaRectangularSelectionButton";

    explicit TToolSwitch(TWorkspace& workspace);

    void Add(const TEditorTool& tool);
    void Fill(QToolBar& bar, const TCommandNames& names) const; // tools and other commands

    bool IsChosen(const QByteArray& name) const { return fChosen == name; }
    const TEditorTool& Chosen() const { return fTools.at(fChosen); }
    void Choose(const QByteArray& name);
    void Apply(); // again, as after a change of the options

Q_SIGNALS:
    void Applied(); // also without a document

private:
    TWorkspace& fWorkspace;
    std::map<QByteArray, TEditorTool> fTools;
    QByteArray fChosen = FirstTool;
    bool fUpdating = false;
};
