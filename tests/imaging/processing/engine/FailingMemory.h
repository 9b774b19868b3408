#pragma once

// From now on, the memory that an image asks for as the `which`-th, counted from 1, isn't there; 0: all of it is.
// Answers how often it was asked for since the last call.
int FailImageMemory(int which);
