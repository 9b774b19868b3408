#pragma once

// Makes the program start with the user's session, or no longer. An entry that is there stays as it is. Throws
// std::runtime_error with the reason.
void SetAutoRun(bool run);
