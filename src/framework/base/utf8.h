// The lenient UTF-8 decoder by which the texts of report files are read. It refuses nothing: a continuation
// byte on its own stands for itself, overlong forms give their value, and what lies beyond U+10FFFF becomes
// U+FFFD. So does a lead byte that other characters follow too soon; these stay as they are.
#pragma once

namespace vr {

enum class Utf8Result { Converted, SourceEndsInCharacter, TargetFull };

// The two positions end up behind the last character that was converted. One unit for each byte is enough
// room.
Utf8Result Utf8ToUtf16(const char*& source, const char* sourceEnd, char16_t*& target, char16_t* targetEnd);

}  // namespace vr
