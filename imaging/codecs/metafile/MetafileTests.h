// Drawings recorded by the window system: recognised here, drawn elsewhere.
#pragma once

class QIODevice;

bool IsWMFStream(QIODevice& stream);
bool IsEMFStream(QIODevice& stream);
