#pragma once

#include "suite/options/CommonOptions.h"

struct TKestraneOptions : TOptionGroup
{
    TStyleOption Style { this };
};

constexpr char16_t OptionsSection[] = u"Kestrane Options";

TIniStore& KestraneIni();
TKestraneOptions& Options(); // read when first asked for
void ShowOptions(QWidget& window); // and write them
