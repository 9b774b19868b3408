// Operations that make the whole image unreadable, and readable again.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/pixels/Scramble.h"

void TZidarUdProc::Encrypt(std::span<const uint8_t> passkey, TIEEncryptionAlgorithm algorithm)
{
    ProcessWholeImage("Encrypt", ieopEncrypt, ietProcessing,
        [&](TIEBitmap& bitmap) { IEScramble(bitmap, passkey, algorithm, OnProgress); });
}

void TZidarUdProc::Encrypt(const QByteArray& passkey, TIEEncryptionAlgorithm algorithm)
{
    Encrypt(IEScrambleKeyOf(passkey), algorithm);
}

void TZidarUdProc::Decrypt(std::span<const uint8_t> passkey, TIEEncryptionAlgorithm algorithm)
{
    ProcessWholeImage("Decrypt", ieopDecrypt, ietProcessing,
        [&](TIEBitmap& bitmap) { IEUnscramble(bitmap, passkey, algorithm, OnProgress); });
}

void TZidarUdProc::Decrypt(const QByteArray& passkey, TIEEncryptionAlgorithm algorithm)
{
    Decrypt(IEScrambleKeyOf(passkey), algorithm);
}
