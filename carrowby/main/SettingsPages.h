// The pages that hold nothing but options.
#pragma once

class QWidget;
struct TCarrowbyOptions;

QWidget* MakeChangePage(TCarrowbyOptions& options);
QWidget* MakeTransitionPage(TCarrowbyOptions& options);
QWidget* MakeLayoutPage(TCarrowbyOptions& options);
QWidget* MakeRotatePage(TCarrowbyOptions& options);
QWidget* MakeImageInfoPage(TCarrowbyOptions& options);
QWidget* MakeDesktopModePage(TCarrowbyOptions& options);
QWidget* MakeOptionsPage(TCarrowbyOptions& options, QWidget& window);
