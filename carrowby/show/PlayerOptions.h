#pragma once

class TTransitionPlayer;
struct TCarrowbyOptions;

// The player follows the options of transition and layout from now on.
void BindPlayer(TTransitionPlayer& player, const TCarrowbyOptions& options);
