// Makes Viewer the handler of groups of file types, or takes that back:
//
//     Associate /register 0 FR2 0 0 0 FR6
//
// Group n is meant where "FRn" is the n-th word behind "/register" or "/unregister".
#pragma once

#include <QStringList>

void Associate(const QStringList& arguments); // a failure throws std::runtime_error
