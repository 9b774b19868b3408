// What Enter does on a focused button, and a letter in an open menu.
#pragma once

class QKeyEvent;
class QObject;

bool HandleOrdinaryKey(QObject& receiver, const QKeyEvent& event); // true: it was for us
