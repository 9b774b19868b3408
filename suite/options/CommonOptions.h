// Rows that several programs have alike.
#pragma once

#include "suite/options/Options.h"

#include <deque>

// Holds from the next start on.
class TStyleOption : public TListOption
{
public:
    explicit TStyleOption(TOptionGroup* group);
    using TOption::operator=;
};

// Applies itself to the image library, as soon as it is read.
class TColorManagementOption : public TCheckOption
{
public:
    explicit TColorManagementOption(TOptionGroup* group);
    using TOption::operator=;
};

// The items of the "Open With" menu.
struct TOpenWithOptions : TOptionGroup
{
    static constexpr int Count = 9;

    explicit TOpenWithOptions(TOptionGroup* parent);

    std::deque<TTextOption> Captions;
    std::deque<TCheckOption> Enabled;
};
