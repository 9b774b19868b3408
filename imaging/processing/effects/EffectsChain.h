// Effects in their order. On a bitmap, and while it is enabled, the bitmap shows them over the image that it had
// before, which is kept until Apply. Without a bitmap it is only a list. Failures raise EIEException.
#pragma once

#include "imaging/bitmap/BitmapLinks.h"
#include "imaging/processing/effects/ImageEffect.h"

class TIEImageEffectsList : public TIEChainLink
{
public:
    explicit TIEImageEffectsList(TIEBitmap* owner = nullptr);

    // ---- The items. The one reached last is the current one.
    int Count() const { return int(fItems.size()); }
    TIEImageEffect& Item(int index);
    const TIEImageEffect& Item(int index) const; // leaves the current one
    void SetItem(int index, const TIEImageEffect& effect) { Item(index) = effect; }
    TIEImageEffect& CurrentItem();
    void SetCurrentItem(const TIEImageEffect& effect) { CurrentItem() = effect; }

    // The first with this operation and, where one is named, this value of a parameter; else -1.
    int EffectToIndex(TPreviewEffect operation, const QString& checkProperty = {}, const QString& value = {});
    int EffectToIndex(TPreviewEffect operation, const QString& checkProperty, int value);
    int EffectToIndex(TPreviewEffect operation, const QString& checkProperty, std::same_as<bool> auto value)
    {
        return EffectToIndex(operation, checkProperty, QString(value ? "true" : "false"));
    }
    QString Description(const QString& delimiter = {}); // of the enabled items, for the user

    // ---- Changing the list. A negative index is its end. What is added shows at the next Update.
    template <typename Effect> int Add(const Effect& effect) { return Insert(-1, effect); }
    int Insert(int index, const TIEImageEffect& effect);
    int Insert(int index, TPreviewEffect operation) { return Insert(index, TIEImageEffect(operation)); }
    int Insert(int index, const QString& effectAsStr);
    int Insert(int index, TPreviewEffects choice); // what the user makes in the previews dialog; -1: nothing
    bool Edit(int index); // in that dialog, over the image as it is before this item
    void Delete(int index);
    void Clear();

    // ---- Stored forms. A load that fails leaves the list as it was.
    void SaveToStream(QIODevice& stream) const;
    void LoadFromStream(QIODevice& stream, bool append = false);
    void SaveToFile(const QString& fileName) const;
    void LoadFromFile(const QString& fileName, bool append = false);
    void Assign(const TIEImageEffectsList& source, bool append = false);

    // ---- On the bitmap
    bool Enabled() const override { return fEnabled; }
    void SetEnabled(bool enabled); // off: the list is cleared, and the bitmap is as it was
    bool Update(bool fullUpdate = false) override;
    void ResetChain(bool discard) override;
    void Apply(); // for good, with an undo entry where the bitmap's view makes any
    void Apply(const QString& effectAsStr);

private:
    enum TChange : uint8_t { Unchanged, LastAppended, AllChanged };

    TChange DetectChange(const std::vector<uint32_t>& state) const;
    void CheckIndex(int index) const;
    void StartFromOwner();
    void Forget();
    void NotifyOwner() const;
    TZidarUdProc* ViewEngine() const;
    std::unique_ptr<TZidarUdProc> ScratchEngine(TIEBitmap& bitmap) const;

    TIEBitmap* fOwner;
    bool fEnabled;
    std::vector<std::unique_ptr<TIEImageEffect>> fItems;
    int fCurrentItemIndex = -1;
    std::unique_ptr<TIEBitmap> fOriginalBitmap;
    std::vector<uint32_t> fCurrentState; // the hashes of the items that the owner shows
    bool fChanged = false;
    bool fFailed = false; // the owner shows only some of them; they aren't tried again at every paint
    bool fIgnoreChange = false; // while the chain itself changes the owner
};
