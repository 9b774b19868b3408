// What a screen reader calls controls that have no name of their own.
#pragma once

void NameControlsForReaders();
