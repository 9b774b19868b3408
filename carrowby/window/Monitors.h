// The first and the second monitor: which one a picture is made for, and the way from one to the other.
#pragma once

#include "carrowby/show/Slide.h"

class QScreen;
class QWidget;

int MonitorCount();
int MonitorOf(const QWidget& window); // counts from 0
void MoveWindowToMonitor(QWidget& window, int monitor); // as far from the corner, or as maximised

TTargetSizes ComputePlayerTargetSize(const QWidget& player, const TCarrowbyOptions& options);
int MonitorForShape(TMonitorShape shape, const TCarrowbyOptions& options); // as "Auto Monitor Switch" is set
