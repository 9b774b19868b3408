#include "editor/files/CopyOfFile.h"

#include "controls/dialogs/formats/FormatOptions.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/document/MDIChild.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/CopyRange.h"
#include "platform/SafeFile.h"

#include <QFile>

bool IsOfSameKind(const QString& path, const QString& other, int fileType)
{
    const bool tellsVariant = fileType == ioPSD || fileType == ioHEIF || fileType == ioPXM;
    return IEFileTypeToSave(path) == fileType && (!tellsVariant || IEExtractFileExt(path) == IEExtractFileExt(other));
}

void NoteOptionsOfFile(TMDIChild& document, TIOParams& record)
{
    if (!document.OptionsOfFile && document.FindFile())
        document.OptionsOfFile = FormatOptionValues(IEFileTypeOfFile(document.FileName(), ieftContentFirst), record);
}

bool IsCopyOfFile(TMDIChild& document, TIOParams& record, const QString& path)
{
    if (document.Changed() || document.IsPartial() || !document.OptionsOfFile || !document.FindFile())
        return false;
    const int fileType = IEFileTypeOfFile(document.FileName(), ieftContentFirst);
    return IsOfSameKind(path, document.FileName(), fileType)
        && FormatOptionValues(fileType, record) == *document.OptionsOfFile;
}

bool CopyFileOf(const TMDIChild& document, const QString& path, QString& error)
{
    bool isCopied = false;
    const auto copy = [&, name = document.FileName()](TWorker&) {
        QFile source(name);
        TSafeFile target(path);
        isCopied = IEOpenForReading(source) && target.Open() && IECopyRange(source, 0, target.Device(), source.size())
            && target.Commit();
        error = target.Error().isEmpty() ? QObject::tr("Can't read %1").arg(name) : target.Error();
    };
    return WaitWithProgress(document.window(), QObject::tr("Save As"), copy, FinishAtEnd) && isCopied;
}
