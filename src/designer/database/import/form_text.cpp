/*
 * Parses a form text into a tree of blocks and answers typed questions about their values.
 * DsrReadForm goes through the converted text line by line with a stack of open blocks, and a
 * value goes to the innermost. Values are stored raw, with their quotes and trailing comments;
 * Text interprets them when asked, and Number, Real and Flag build on Text. Find and List look at
 * direct children only.
 */
#include "designer/database/import/form_text.h"

#include <algorithm>
#include <charconv>

#include "database/access/stored_text.h"
#include "platform/system/file.h"
#include "platform/system/names.h"

namespace vr {
namespace {

constexpr std::string_view kFormBlanks = " \t\r\n";
// The designer counts as one of them. A property that would be the seventeenth open block makes
// the whole read fail.
constexpr size_t kDeepestBlock = 16;  // A designer needs four levels.

std::string_view withoutFormBlanks(std::string_view text) {
  const size_t start = text.find_first_not_of(kFormBlanks);
  if (start == text.npos) return {};
  return text.substr(start, text.find_last_not_of(kFormBlanks) + 1 - start);
}

// Takes the first word off the line and leaves the rest trimmed. The line must not begin with a
// blank, or the word is empty.
std::string_view takeFormWord(std::string_view& line) {
  const std::string_view word = line.substr(0, line.find_first_of(kFormBlanks));
  line = withoutFormBlanks(line.substr(word.size()));
  return word;
}

// Answers whether the line gives a key its value.
bool takeFormValue(std::string_view line, DsrBlock& block) {
  const size_t sign = line.find('=');
  if (sign == line.npos || sign == 0) return false;
  const std::string_view key = withoutFormBlanks(line.substr(0, sign));
  // A key is a single word, so "BeginProperty A = B" is not taken for a value.
  if (key.find_first_of(kFormBlanks) != key.npos) return false;
  block.values.insert_or_assign(std::string(key), std::string(withoutFormBlanks(line.substr(sign + 1))));
  return true;
}

// The number with which the text begins, or 0. Colours may stand there as "&H00C0FF&".
int32_t leadingNumber(std::string_view text) {
  // The argument gives the type and the starting 0, which from_chars leaves alone when there are
  // no digits or too many. Hexadecimal numbers are read unsigned so that "&H80000005&" fits; it
  // becomes -2147483643.
  const auto read = [&](auto number, int base) {
    std::from_chars(text.data(), text.data() + text.size(), number, base);
    return int32_t(number);
  };
  if (text.starts_with("&H")) {
    text.remove_prefix(2);
    return read(uint32_t(), 16);
  }
  // from_chars accepts a minus sign, but no plus.
  if (text.starts_with('+')) text.remove_prefix(1);
  return read(int32_t(), 10);
}

std::string quotedText(std::string_view value) {
  std::string text;
  // Starts behind the opening quote. At a quote the index moves on by one: a second quote there is
  // kept once, anything else ends the text. Without a closing quote the whole rest counts.
  for (size_t i = 1; i < value.size(); ++i) {
    if (value[i] == '"' && !value.substr(++i).starts_with('"')) break;
    text += value[i];
  }
  return text;
}

}  // namespace

std::string DsrBlock::Text(std::string_view key, std::string_view otherwise) const {
  const auto found = values.find(key);
  if (found == values.end()) return std::string(otherwise);
  std::string_view value = found->second;
  // An unquoted value ends at its first blank, so that "0   'False" gives "0".
  return value.starts_with('"') ? quotedText(value) : std::string(takeFormWord(value));
}

int32_t DsrBlock::Number(std::string_view key, int32_t otherwise) const {
  const std::string text = Text(key);
  // A key with an empty value counts as missing here, while Text answers the empty value.
  return text.empty() ? otherwise : leadingNumber(text);
}

double DsrBlock::Real(std::string_view key, double otherwise) const {
  const std::string text = Text(key);
  if (text.empty()) return otherwise;
  double number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

bool DsrBlock::Flag(std::string_view key, bool otherwise) const {
  const std::string text = Text(key);
  if (text.empty()) return otherwise;
  return equalNames(text, "True") || leadingNumber(text) != 0;
}

const DsrBlock* DsrBlock::Find(std::string_view wanted) const {
  for (const DsrBlock& block : blocks)
    if (block.name == wanted) return &block;
  return nullptr;
}

std::map<int32_t, const DsrBlock*> DsrBlock::List(std::string_view word, int32_t first, int32_t count) const {
  std::map<int32_t, const DsrBlock*> list;
  for (const DsrBlock& block : blocks) {
    if (!block.name.starts_with(word)) continue;
    const int32_t number = leadingNumber(std::string_view(block.name).substr(word.size()));
    // With 0 as the first number and a count of 3, Section2 is kept and Section3 is not. Of two
    // blocks with one number the later stays.
    if (number >= first && number - first < count) list.insert_or_assign(number, &block);
  }
  return list;
}

std::optional<DsrBlock> DsrReadForm(std::string_view file) {
  const std::string text = fromStoredText(file);
  std::string_view rest = text;
  DsrBlock designer;
  std::vector<DsrBlock*> open;  // The innermost is last. A block gets no siblings while it is open.
  while (!rest.empty()) {
    // The last line may lack its line break. At least one character goes in each pass, so the loop
    // ends.
    const size_t end = std::min(rest.find('\n'), rest.size() - 1);
    std::string_view line = withoutFormBlanks(rest.substr(0, end + 1));
    rest.remove_prefix(end + 1);
    if (!open.empty() && takeFormValue(line, *open.back())) continue;

    const std::string_view word = takeFormWord(line);
    if (word == "Begin" && open.empty()) {
      designer.classId = takeFormWord(line);
      designer.name = takeFormWord(line);
      open.push_back(&designer);
    } else if (word == "BeginProperty" && !open.empty()) {
      if (open.size() == kDeepestBlock) return {};
      DsrBlock& block = open.back()->blocks.emplace_back();
      block.name = takeFormWord(line);
      block.classId = takeFormWord(line);
      open.push_back(&block);
    } else if (word == "EndProperty" && open.size() > 1) {
      open.pop_back();
    } else if (word == "End" && !open.empty()) {
      // An "End" inside an open property means a damaged form, and nothing is answered.
      return open.size() == 1 ? std::optional(std::move(designer)) : std::nullopt;
    }
  }
  return {};
}

std::optional<DsrBlock> DsrReadFormFile(const std::string& path) {
  const std::optional<std::string> bytes = readWholeFile(path);
  return bytes ? DsrReadForm(*bytes) : std::nullopt;
}

}  // namespace vr
