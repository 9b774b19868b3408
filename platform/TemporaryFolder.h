#pragma once

#include <QString>

// Where large temporary files go: the system's folder, unless that is kept in memory, where they would free none.
const QString& TemporaryFolder();
