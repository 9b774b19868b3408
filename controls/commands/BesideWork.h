// What work tells or asks stands in a panel over the window that people use now, where it covers the least of it. The
// keys stay with the work: a click there doesn't take them, and who went there by keyboard is back afterwards.
#pragma once

class QDialog;
class QObject;
class QWidget;

// Shows the dialog as such a panel, over the window that it belongs to, until it is hidden or deleted. What speaks to
// people goes with them into the full view. Where a window has no room for it, it gets one of its own.
void StandBesideWork(QDialog& dialog, bool speaks);
[[nodiscard]] bool IsBesideWork(const QObject& opened);
[[nodiscard]] bool HadKeys(const QDialog& dialog); // when it closed

// Panels may cover this pane rather than what is looked at beside it.
void LetStandOn(QWidget& pane);

// One that waits for an answer. Other modal windows, as the full view, are those that people work in.
[[nodiscard]] bool IsDialogOpen();
