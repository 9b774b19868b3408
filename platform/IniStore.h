// The settings files of the suite: sections of keys with text values, names in any letter case.
//
//     TIniStore& store = TIniStore::ForFile(path);
//     check->setChecked(store.ReadBoolean(u"ViewerOptions", u"FolderObject_Checked", check->isChecked()));
//
// A file has one store in a process, used on the window thread. Other processes may write the file too: reads see what
// they wrote, and only the values written here replace theirs.
#pragma once

#include "platform/FileId.h"
#include "platform/IniText.h"

#include <chrono>
#include <map>
#include <memory>
#include <vector>

class TIniStore
{
public:
    static TIniStore& ForFile(const QString& path);
    // Brings everything written so far to disk when the program ends, and no window waits: other programs that end at
    // the same time have their turn too. Later nothing is written.
    static bool FlushAll(QString* error = nullptr);

    TIniStore(const TIniStore&) = delete;
    TIniStore& operator=(const TIniStore&) = delete;

    // Otherwise the file keeps the encoding it has, and a new one is 8-bit.
    void SetEncoding(TIETextEncoding encoding) { fFixedEncoding = encoding; }

    // The default serves for a value that is missing or damaged.
    QString ReadString(QStringView section, QStringView key, const QString& defaultValue = {});
    int ReadInteger(QStringView section, QStringView key, int defaultValue);
    bool ReadBoolean(QStringView section, QStringView key, bool defaultValue);
    int32_t ReadColor(QStringView section, QStringView key, int32_t defaultValue);
    QStringList ReadList(QStringView section, QStringView key); // kept as a section of its own
    bool HasKey(QStringView section, QStringView key);
    bool HasSection(QStringView section);

    // Written to disk together, as soon as the program has a moment.
    void WriteString(QStringView section, QStringView key, const QString& value); // line breaks become spaces
    void WriteInteger(QStringView section, QStringView key, int value);
    void WriteBoolean(QStringView section, QStringView key, bool value);
    void WriteColor(QStringView section, QStringView key, int32_t value);
    void WriteList(QStringView section, QStringView key, const QStringList& items);
    void DeleteKey(QStringView section, QStringView key);
    void EraseSection(QStringView section);

    // At once, before another program is to see it. False: Error() tells why, and the next flush tries again.
    bool Flush();
    QString Error() const { return fError; }

private:
    using TChange = std::function<void(TIniText&)>;

    explicit TIniStore(const QString& path);
    static std::map<QString, std::unique_ptr<TIniStore>>& Stores();

    const TIniText& Current();
    void Load();
    void Change(TChange change);
    void WriteLater(int milliseconds);
    bool Write(std::chrono::milliseconds patience);
    bool Replace(const QByteArray& content);

    QString fPath;
    QString fError;
    TIniText fText;
    TFileStamp fVersion; // that was read
    bool fReadable = true;
    TIETextEncoding fEncoding = te8Bit;
    std::optional<TIETextEncoding> fFixedEncoding;
    std::vector<TChange> fChanges; // not yet on disk
    bool fIsWritePlanned = false;
};
