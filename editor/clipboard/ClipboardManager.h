// The desktop's clipboard manager, which keeps what was copied when the program that has it ends.
#pragma once

// Has it take over a copied picture, and waits for that. At a program's very end it would get nothing that is large.
void HandToClipboardManager();
