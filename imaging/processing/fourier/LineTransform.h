// The unitary fast Fourier transform of lines whose length is a power of two, several of them side by side.
#pragma once

#include <array>
#include <vector>

// The complex values at one position of neighbouring lines.
struct alignas(64) TIEComplexLanes
{
    static constexpr int Count = 16;
    std::array<float, Count> Real, Imag;
};

class TIELineTransform
{
public:
    enum TDirection { Forward = -1, Inverse = 1 };

    TIELineTransform(int length, TDirection direction);

    // In place. Afterwards frequency k lies at PlaceOf(k), and still has to be multiplied by Scale().
    void Run(TIEComplexLanes* line) const { Butterflies(line, 0, int(fReversed.size()) / 2); }
    int PlaceOf(int frequency) const { return fReversed[size_t(frequency)]; }
    float Scale() const { return fScale; }

private:
    void Butterflies(TIEComplexLanes* line, int start, int half) const;

    std::vector<int> fReversed; // each index with its bits in reverse order
    std::vector<std::array<float, 2>> fTwiddles; // cosine and sine for each block of a stage
    float fScale;
};
