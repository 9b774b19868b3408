// The frame as its tools know it: its commands, and the documents to work on.
#pragma once

#include "controls/commands/Commands.h"

#include <optional>

class QMdiArea;
class TIEBitmap;
class TZidarUdView;

class TWorkspace : public QObject
{
    Q_OBJECT
public:
    using TEdit = std::function<void(TZidarUdView&)>;

    virtual TCommands& Commands() = 0;
    virtual QMdiArea& Windows() = 0;
    virtual TZidarUdView* ActiveView() const = 0; // nullptr: there is no document

    // Changes the active document with painting locked and progress shown. An undo entry that it adds gets the
    // caption, if there is one.
    virtual void Edit(const QString& caption, const TEdit& edit) = 0;
    // Both are named "New" and the number of windows, and have no file.
    virtual void NewDocument(TIEBitmap image) = 0;
    virtual void RenameAsNew() = 0; // the active one
    virtual void UpdateCaption(bool truncateZoom) = 0; // of the active one

    QWidget& Frame() { return Commands().Window(); }
    TZidarUdView& View() const { return *ActiveView(); } // for commands that need a document
    TCondition HasDocument() const;
    TCondition HasImage() const;
    // An input box that starts empty. None: it was cancelled.
    std::optional<QString> Ask(const QString& title, const QString& prompt);
    std::optional<int> AskNumber(const QString& title, const QString& prompt, int ifEmpty); // 0 for other text

Q_SIGNALS:
    void DocumentCreated(TZidarUdView* view);
    void ActiveChange(); // another document is the active one, or none
};
