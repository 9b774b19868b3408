// The mouse tools of the left bar. A tool is one row and becomes a command; one of them is chosen for all documents.
#pragma once

#include "editor/document/Frame.h"

struct TEditorTool
{
    QByteArray Name;
    QString Text;
    const char* Icon = "";
    std::function<void(TZidarUdView&)> Apply = {}; // sets the view up; also whenever a document becomes the active one
    QString Hint = {};
    QByteArray Menu = {}; // for a right click on its button
    bool ShowsPanel = false; // that of layers and brushes
    bool AllowsNavigator = true;
    bool PopsUp = true; // the view's context menu
    std::function<void(TZidarUdView&)> Begin = {}; // before Apply, where it was chosen: changes what is selected
};

class TToolSwitch : public QObject
{
    Q_OBJECT
public:
    static constexpr char FirstTool[] = "MakeaRectangularSelectionButton";
    static constexpr char SelectLayersButton[] = "SelectLayersButton";

    static TToolSwitch& Of(TEditorFrame& frame); // made at first use

    void Add(const TEditorTool& tool);
    void AttachMenus() const; // to the buttons, once the left bar is filled
    void SetPanel(QWidget& panel) { fPanel = &panel; }
    void AllowPanel(bool allowed); // where it is, it shows for the tools that want it

    bool IsChosen(const QByteArray& name) const { return fChosen == name; }
    const TEditorTool& Chosen() const { return fTools.at(fChosen); }
    void Choose(const QByteArray& name);
    void ShowLayers(); // chooses the tool that selects them, unless another one for layers or brushes is chosen
    void Apply(); // again, as after a change of the options

Q_SIGNALS:
    void Applied(); // also without a document

private:
    explicit TToolSwitch(TEditorFrame& frame);
    void ShowPanel();

    TEditorFrame& fFrame;
    std::map<QByteArray, TEditorTool> fTools;
    QByteArray fChosen = FirstTool;
    bool fUpdating = false;
    QWidget* fPanel = nullptr;
    bool fAllowsPanel = true;
};
