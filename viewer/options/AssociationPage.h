#pragma once

class TOptionsWindow;

// The page on which Viewer is made the handler of file types, through the program Associate.
void AddAssociationPage(TOptionsWindow& window);
