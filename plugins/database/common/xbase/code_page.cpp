#include "plugins/database/common/xbase/code_page.h"

#include <algorithm>

#include "platform/base/text.h"

namespace vr::xbase {
namespace {

// A code page, and the language bytes that mean it.
struct CodePageLanguages {
  uint32_t codePage;
  std::string_view languages;
};
constexpr CodePageLanguages kCodePageLanguages[] = {
    {437, "\x01\x09\x0B\x0D\x0F\x11\x15\x18\x19\x1B"},
    {737, "\x6A\x86"},
    {850, "\x02\x0A\x0E\x10\x12\x14\x16\x1A\x1D\x25\x37"},
    {852, "\x1F\x22\x23\x40\x64\x87"},
    {857, "\x6B\x88"},
    {860, "\x24"},
    {861, "\x67"},
    {863, "\x1C\x6C"},
    {865, "\x08\x17\x66"},
    {866, "\x26\x65"},
    {874, "\x50\x7C"},
    {932, "\x13\x7B"},
    {936, "\x4D\x7A"},
    {949, "\x4E\x79"},
    {950, "\x4F\x78"},
    {1250, "\xC8"},
    {1251, "\xC9"},
    {1252, "\x03\x57\x58\x59"},
    {1253, "\xCB"},
    {1254, "\xCA"},
    {1255, "\x7D"},
    {1256, "\x7E"},
    {1257, "\xCC"},
    {10000, "\x04"},
    {10006, "\x98"},
    {10007, "\x96"},
    {10029, "\x97"},
};
constexpr uint32_t kFirstDoubleByteCodePage = 932, kLastDoubleByteCodePage = 950;
constexpr uint8_t kFirstUpperByte = 0x80;
// Before a line feed it ends a line that an editor for memos has broken by itself. Elsewhere it is a letter.
constexpr char kSoftReturn = char(0x8D);

// What DOS meant by a byte where the platform's table says otherwise. That has the Greek letter for the micro
// sign, which would not equal the same text from another database.
struct DosCharacter {
  uint32_t codePage;
  uint8_t byte;
  const char* character;
};
constexpr char kMicroSign[] = "\u00B5", kNotSign[] = "\u00AC";
constexpr DosCharacter kDosCharacters[] = {
    {437, 0xE6, kMicroSign}, {860, 0xE6, kMicroSign}, {861, 0xE6, kMicroSign},
    {863, 0xE6, kMicroSign}, {865, 0xE6, kMicroSign}, {852, 0xAA, kNotSign},
};

// Where a line ends with a line feed alone, all do, and the letter before it is one: "ПЛАН".
bool hasSoftReturns(std::string_view text) {
  for (size_t at = 0; (at = text.find('\n', at)) != text.npos; ++at)
    if (at == 0 || (text[at - 1] != '\r' && text[at - 1] != kSoftReturn)) return false;
  return true;
}

}  // namespace

std::optional<uint32_t> codePageOfLanguage(uint8_t language) {
  for (const auto& [codePage, languages] : kCodePageLanguages)
    if (languages.find(char(language)) != languages.npos) return codePage;
  return {};
}

TextDecoder::TextDecoder(uint32_t codePage)
    : codePage_(codePage),
      hasDoubleBytes_(codePage >= kFirstDoubleByteCodePage && codePage <= kLastDoubleByteCodePage) {
  if (hasDoubleBytes_) return;
  std::string bytes;
  for (size_t i = 0; i < upperHalf_.size(); ++i) bytes += char(kFirstUpperByte + i);
  const std::string text = fromCodePage(bytes, codePage);
  size_t position = 0;
  for (std::string& character : upperHalf_)
    if (position < text.size()) appendCharacter(character, nextCharacter(text, position));
  for (const DosCharacter& dos : kDosCharacters)
    if (dos.codePage == codePage) upperHalf_[dos.byte - kFirstUpperByte] = dos.character;
}

std::string_view TextDecoder::decode(std::string_view bytes, std::string& room) const {
  if (std::ranges::all_of(bytes, [](uint8_t byte) { return byte < kFirstUpperByte; })) return bytes;
  if (hasDoubleBytes_) {
    room = fromCodePage(bytes, codePage_);
    return room;
  }
  room.clear();
  const bool mayBeSoft = hasSoftReturns(bytes);
  for (size_t i = 0; i < bytes.size(); ++i) {
    const auto byte = uint8_t(bytes[i]);
    if (byte < kFirstUpperByte)
      room += char(byte);
    else if (mayBeSoft && bytes[i] == kSoftReturn && bytes.substr(i + 1).starts_with('\n'))
      room += '\r';
    else
      room += upperHalf_[byte - kFirstUpperByte];
  }
  return room;
}

}  // namespace vr::xbase
