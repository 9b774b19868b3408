// Monitors, touchpads and touch screens that come and go while the programs run
#pragma once

class QApplication;

void SurviveDevices(QApplication& application);
