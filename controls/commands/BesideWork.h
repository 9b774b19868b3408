// What opens by itself stands beside the work: above the window that people use now, where it covers the least of it,
// and without its keys. A click there is no wish to type there: the keys go back at once, unless it was reached by
// keyboard or has text selected for copying.
#pragma once

class QWidget;

// For its `showEvent`. What speaks to people goes with them, also above the full view.
void StandBesideWork(QWidget& window, bool speaks);
void GiveKeysBack(const QWidget& window); // to the work beside it
[[nodiscard]] bool WantsKeys(const QWidget& window); // since somebody waited for it, or went there by keyboard

// Windows may cover this pane rather than what is looked at beside it.
void LetStandOn(QWidget& pane);

// One that waits for an answer. Other modal windows, as the full view, are those that people work in.
[[nodiscard]] bool IsDialogOpen();
