// The frame with all its tools.
#pragma once

#include "editor/document/Frame.h"
#include "suite/program/Program.h"

class THandOver;

class TMainForm : public TProgramForm
{
    Q_OBJECT
public:
    TMainForm();

    TEditorFrame& Frame() { return fFrame; }

    void Start(const QStringList& arguments) override;
    void OpenAgain(const QStringList& arguments) override;
    void SaveSettings() override;
    bool HasUnsavedWork() const override;

protected:
    bool FormCloseQuery() override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void AddDialogs();
    void AddTools();
    void AddMouseTools();
    void MakeMenus();

    TEditorFrame fFrame { *this };
    THandOver* fHandOver;
};
