// The menu "SelectionRatio1": the aspect in which the active document's selections are dragged.
#pragma once

#include "editor/document/Frame.h"

class TIniStore;

class TSelectionRatio : public QObject
{
    Q_OBJECT
public:
    explicit TSelectionRatio(TEditorFrame& frame);

    void SetFree();

private:
    void ReadSelectionRatioSettings(TIniStore& store, QStringView section);
    void WriteSelectionRatioSettings(TIniStore& store, QStringView section) const;
    void AddItem(
        const QByteArray& name, const QString& text, const std::function<void()>& run, const TCondition& checked);
    void Choose(const QByteArray& ratio);
    void AskForCustom();
    double Ratio(QSize image) const;

    TEditorFrame& fFrame;
    bool fRemember = false;
    bool fPortrait = false;
    QByteArray fRatio; // the name of its command
    double CustomSelectionAspectRatio = 1;
};
