#pragma once

class TTransitionPlayer;
struct TCarrowbyOptions;
struct TShowSettings;

void ApplyPlayerOptions(TTransitionPlayer& player, const TCarrowbyOptions& options, const TShowSettings& settings);
void BindBackground(TTransitionPlayer& player, const TCarrowbyOptions& options); // the picture follows its options
