#pragma once

// From now on the user is asked for the codec of an AVI file whose writer names none.
void AskUserForAVICodecs();
