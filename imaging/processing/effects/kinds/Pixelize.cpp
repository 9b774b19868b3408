#include "imaging/processing/effects/kinds/Words.h"

const TIEEffectKind TPixelizeEffect::Kind = {
    .Operation = pePixelize,
    .Code = "PIX",
    .Name = "Pixelize",
    .Fields = [](E& e) -> TIEEffectFields {
        return { { "Pixelize_BlockSize", &e.Pixelize_BlockSize, 10300, 0.02 } };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return proc.Pixelize(e.Pixelize_BlockSize, true), true; },
    .Page = []() -> TEffectControls {
        return { Slider("Block size", Percent(&E::Pixelize_BlockSize), 0.1, 20, " %", 1) };
    },
    .LogText = [](const E& e) { return QString::asprintf("Pixelize %d%%", IERound(e.Pixelize_BlockSize * 100)); },
};
