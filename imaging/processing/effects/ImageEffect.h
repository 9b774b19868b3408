// One operation with all its parameters, without an image: what the previews dialog fills and a chain keeps.
#pragma once

#include "imaging/processing/effects/kinds/Kinds.h"

struct TIEEffectField;

class TIEImageEffect : public TIEEffectParameters
{
public:
    TIEImageEffect(TPreviewEffect operation = peColorCurve);

    void SetDefaultParams();
    void Assign(const TIEImageEffect& source) { AssignEx(source, peAll); }
    // The parameters of these; also what only their pages use, where the user resets the pages.
    void AssignEx(const TIEImageEffect& source, TPreviewEffects effects, bool resetsPages = false);

    // ---- Stored forms. Failures raise EIEException; what was read until then stays.
    void SaveToStream(QIODevice& stream) const;
    void LoadFromStream(QIODevice& stream);
    void SaveToFile(const QString& fileName) const;
    void LoadFromFile(const QString& fileName);

    QString AsString() const; // "CON/1/20/-5": code, enabled, and the operation's own parameters
    void SetAsString(const QString& text);
    bool ValidEffect() const { return fValidEffect; } // the last text named an operation
    uint32_t AsHash() const; // of all that decides what the effect does

    // ---- One parameter as text. Its key is its name in any case; others raise "Invalid Property".
    QString GetProperty(const QString& prop) const;
    void SetProperty(const QString& prop, const QString& value);
    bool MatchesProperty(const QString& prop, const QString& value) const;

    QString Description(bool loggingStr) const; // for a log, or for the user

    TPreviewEffect Operation;
    bool Enabled = true;
    int DialogHeight = -1, DialogLeft = -1, DialogTop = -1, DialogWidth = -1; // where the dialog stood last

private:
    std::vector<TIEEffectField> Fields();
    std::vector<TIEEffectField> Fields() const; // only to read
    TIEEffectField FieldNamed(const QString& prop) const;
    bool fValidEffect = false;
};
