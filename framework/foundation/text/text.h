#pragma once

#include <cstdint>
#include <string_view>

#include "framework/foundation/text/strings.h"

// Small services for text, which is UTF-8.

bool FWStringsEqual(std::string_view a, std::string_view b);
bool FWStringLess(std::string_view a, std::string_view b);  // in the order of the person's language

// What the byte at an index is: 0 none, 1 a character of its own, 2 the first of several, 3 or 4 a further
// one. Bytes of older texts are characters of their own.
int32_t FWCharByteType(std::string_view text, int64_t index);
bool FWHasMultiByteChars(std::string_view text);

// The length of the longest beginning of at most so many bytes that ends with a whole character.
size_t FWWholeCharacters(std::string_view text, size_t most);

bool FWIsPrintableChar(char character);  // or the first byte of a longer one
void FWUpperCase(FWString& text);        // of all alphabets
void FWLowerCase(FWString& text);

// To and from UTF-16, as many whole characters as there is room for. Lengths and room are in bytes. False,
// with nothing written, when the wide text has half a character anywhere.
bool FWWideToAnsi(const char16_t* wide, int32_t wideLength, char* out, int32_t* outLength, int32_t room);
bool FWAnsiToWide(const char* text, int32_t length, char16_t* out, int32_t* outLength, int32_t room);

bool FWIsArrowKey(int32_t code);
bool FWIsNavigationKey(int32_t code);
bool FWIsCharKeyDown(char key);

// Not zero when texts are shown in an international font.
void FWSetInternationalText(int16_t flag);
int16_t FWGetInternationalText();

uint32_t FWHashString(const char* text, uint32_t modulus);

// Texts in buffers of the caller's, which have room for the result.
void FWDeleteChars(char* buffer, int32_t length, int32_t count);  // the first ones; the rest moves down
void FWInsertChars(char* buffer, int32_t length, const char* text, int32_t count);  // in front
bool FWReplaceFirst(char* buffer, int32_t* length, const char* text, int32_t count, const char* pattern,
                    int32_t patternLength);
bool FWBytesEqual(const char* a, const char* b, int32_t count);
void FWReverseText(char* buffer, int32_t length);  // character by character
void FWSwapShort(int16_t* value);

// Counted from the lowest one of the first byte.
inline bool FWTestBit(const uint8_t* bytes, int32_t bit) { return bytes[bit / 8] >> bit % 8 & 1; }

// Ticks of 1/60 s.
int64_t FWTicksOf(double milliseconds);
int64_t FWTickCount();  // on a wall clock, from the start of the program
void FWGetTempPath(FWString& out);
