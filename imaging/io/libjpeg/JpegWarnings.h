#pragma once

// The library makes the best of damaged data and only warns; most of its warnings are about harmless oddities.

bool IEJpegPixelsAreMissing(int warningCode); // they were painted gray
