#pragma once

class TEditorFrame;

// "AutoEnhance1": one of three automatic enhancements, tried on a small copy first.
void AddAutoEnhanceCommand(TEditorFrame& frame);
