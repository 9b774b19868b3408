// Delete in a file dialog, as a key and in the context menu, moves what is marked to the trash as everywhere else. Qt
// would delete it for good, a folder with all that it holds.
#pragma once

class QFileDialog;

void DeleteToTrash(QFileDialog& dialog); // when it is shown
