/*
 * Turns text into a tree of keys and back. readRegistry() cuts the text into lines and hands each
 * value line to readEntry(), where a LineReader consumes it from the left; a Fault thrown on the
 * way ends that line only and becomes one message in the list of faults. writeRegistry() walks the
 * same tree, and ValueWriter and appendQuoted() produce the forms that LineReader accepts, so the
 * two halves must change together. Blank lines, the spelling of numbers and the order of the keys
 * are not kept.
 */
#include "platform/system/registry_file.h"

#include <charconv>

#include "platform/base/text.h"
#include "platform/system/names.h"

namespace vr {
namespace {

struct Fault {
  const char* what;
};

// Reads one line, piece by piece. What cannot be read is a Fault.
class LineReader {
 public:
  explicit LineReader(std::string_view line) : rest_(line) {}

  std::string quoted() {
    if (!take('"')) throw Fault{"a text in quotes is missing"};
    std::string text;
    for (;;) {
      if (rest_.empty()) throw Fault{"the closing quote is missing"};
      char c = next();
      if (c == '"') break;
      text += c == '\\' ? escaped() : c;
    }
    skipBlanks();
    return text;
  }

  RegistryValue value() {
    if (rest_.starts_with('"')) return quoted();
    if (takeWord("expand")) return ExpandableText{quoted()};
    if (takeWord("list")) {
      std::vector<std::string> texts;
      while (!rest_.empty()) texts.push_back(quoted());
      return texts;
    }
    if (takeWord("bytes")) {
      std::vector<uint8_t> bytes;
      while (!rest_.empty()) bytes.push_back(uint8_t(number(16, 0xFF)));
      return bytes;
    }
    // Comes before the decimal case, which would read the 0 and stop at the x.
    if (rest_.starts_with("0x")) {
      rest_.remove_prefix(2);
      return number(16, UINT32_MAX);
    }
    return number(10, UINT32_MAX);
  }

  bool take(char c) {
    if (!rest_.starts_with(c)) return false;
    rest_.remove_prefix(1);
    return true;
  }
  void skipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t"), rest_.size())); }
  bool atEnd() const { return rest_.empty(); }

 private:
  char next() {
    char c = rest_[0];
    rest_.remove_prefix(1);
    return c;
  }
  char escaped() {
    // The two strings run in parallel: n stands at place 2 of the first, the line feed at place 2
    // of the second.
    constexpr std::string_view kLetters = "\\\"nrt", kMeant = "\\\"\n\r\t";
    char c = rest_.empty() ? '\0' : next();
    if (size_t at = kLetters.find(c); c && at != kLetters.npos) return kMeant[at];
    if (c == 'x' && rest_.size() >= 2) {
      unsigned byte = 0;
      auto [end, error] = std::from_chars(rest_.data(), rest_.data() + 2, byte, 16);
      // Both digits must be used up: in \x7G the conversion succeeds but stops after the 7.
      if (error == std::errc() && end == rest_.data() + 2) {
        rest_.remove_prefix(2);
        return char(byte);
      }
    }
    throw Fault{"a backslash stands before a character that needs none; write \\\\"};
  }
  bool takeWord(std::string_view word) {
    if (!dropBeginning(rest_, word)) return false;
    skipBlanks();
    return true;
  }
  // Reads into 64 bits, so that 4294967296 arrives whole and fails against the limit. It stops at
  // the first character that is no digit; with 12z, readEntry() finds the z and throws.
  uint32_t number(int base, uint32_t most) {
    uint64_t value = 0;
    auto [end, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value, base);
    if (error != std::errc() || value > most) throw Fault{"this is no value that can be read"};
    rest_.remove_prefix(size_t(end - rest_.data()));
    skipBlanks();
    return uint32_t(value);
  }
  std::string_view rest_;
};

// Counts \r as blank, so lines that end in \r\n read like others.
std::string_view trimmed(std::string_view text) {
  size_t first = text.find_first_not_of(" \t\r");
  return first == text.npos ? std::string_view()
                            : text.substr(first, text.find_last_not_of(" \t\r") + 1 - first);
}

RegistryEntry readEntry(std::string_view line) {
  LineReader reader(line);
  RegistryEntry entry;
  entry.name = reader.quoted();
  if (!reader.take('=')) throw Fault{"\"=\" is missing"};
  reader.skipBlanks();
  entry.value = reader.value();
  if (!reader.atEnd()) throw Fault{"the line goes on after the value"};
  return entry;
}

void appendQuoted(std::string& out, std::string_view text) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  // One bad sequence turns all bytes from 0x80 on into escapes, the valid ones too; in valid text
  // they stay readable.
  bool damaged = !isValidText(text);
  out += '"';
  for (char c : text) {
    uint8_t byte = uint8_t(c);
    if (c == '"' || c == '\\') {
      out += {'\\', c};
    } else if (c == '\n' || c == '\r' || c == '\t') {
      out += {'\\', c == '\n' ? 'n' : c == '\r' ? 'r' : 't'};
    } else if (byte < 0x20 || byte == 0x7F || (byte >= 0x80 && damaged)) {
      out += {'\\', 'x', kDigits[byte >> 4], kDigits[byte & 15]};
    } else {
      out += c;
    }
  }
  out += '"';
}

struct ValueWriter {
  std::string& out;
  void operator()(const std::string& text) { appendQuoted(out, text); }
  void operator()(uint32_t number) { out += std::to_string(number); }
  void operator()(const ExpandableText& value) {
    out += "expand ";
    appendQuoted(out, value.text);
  }
  void operator()(const std::vector<std::string>& texts) {
    out += "list";
    for (auto& text : texts) appendQuoted(out += ' ', text);
  }
  void operator()(const std::vector<uint8_t>& bytes) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    out += "bytes";
    for (uint8_t byte : bytes) out += {' ', kDigits[byte >> 4], kDigits[byte & 15]};
  }
};

}  // namespace

bool isComment(std::string_view line) {
  return trimmed(line).find_first_of("#;") == 0;  // the latter as in odbc.ini
}

// Entries without a value have an empty name, which is also the name of the key's own value, so
// they must be passed over.
RegistryEntry* RegistryKey::find(std::string_view name) {
  for (auto& entry : entries)
    if (entry.value && equalNames(entry.name, name)) return &entry;
  return nullptr;
}

const RegistryKey* RegistryTree::find(std::string_view path) const {
  auto found = keys.find(lowerName(path));
  return found == keys.end() ? nullptr : &found->second;
}

// For a\b\c it makes a, then a\b, then the key itself. A key that exists keeps its entries and its
// first spelling. A map does not move its elements, so references stay good while more keys are
// made.
RegistryKey& RegistryTree::make(std::string_view path) {
  for (size_t end = path.find('\\'); end != path.npos; end = path.find('\\', end + 1))
    keys.try_emplace(lowerName(path.substr(0, end)), RegistryKey{std::string(path.substr(0, end)), {}});
  return keys.try_emplace(lowerName(path), RegistryKey{std::string(path), {}}).first->second;
}

RegistryTree readRegistry(std::string_view text, const std::string& path, std::vector<std::string>& faults) {
  RegistryTree tree;
  RegistryKey* key = &tree.make("");
  bool open = false,
       skipping = false;  // whether values belong to a key; whether they stand below a damaged one
  int number = 0;
  dropBeginning(text, kByteOrderMark);  // some editors begin a file with it
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    ++number;
    std::string_view content = trimmed(line);
    if (content.empty()) continue;
    try {
      if (content[0] == '[') {
        // Set before the check, so that a damaged header leaves this state behind: its line and
        // those below go to the entries of "", until the next good header.
        open = false;
        skipping = true;
        key = &tree.keys.at("");
        // [] would name the key "", which is kept for lines before all keys.
        if (content.size() < 3 || content.back() != ']') throw Fault{"this is no key in brackets"};
        key = &tree.make(content.substr(1, content.size() - 2));
        open = true;
        skipping = false;
        continue;
      }
      if (!isComment(content) && !skipping) {
        if (!open) throw Fault{"no key stands above this line"};
        RegistryEntry entry = readEntry(content);
        if (key->find(entry.name)) throw Fault{"the key has this value already"};
        key->entries.push_back(std::move(entry));
        continue;
      }
    } catch (const Fault& fault) {
      faults.push_back(path + ":" + std::to_string(number) + ": " + fault.what);
    }
    // Comments, skipped values and lines with a fault end up here, untrimmed. A fault is thrown
    // before an entry is added, so none is left half read.
    key->entries.push_back({{}, {}, std::string(line)});
  }
  return tree;
}

std::string writeRegistry(const RegistryTree& tree) {
  std::string out;
  for (auto& [folded, key] : tree.keys) {
    if (!folded.empty()) {
      // A key that only leads to another one needs no line of its own.
      auto next = tree.keys.upper_bound(folded);
      // Looks only at the next key in order. With a, "a b" and a\c the blank sorts before the
      // backslash, so a gets a line it could do without. An empty key with none below must be
      // written, or the next reading would not know it.
      if (key.entries.empty() && next != tree.keys.end() && next->first.starts_with(folded + "\\")) continue;
      if (!out.empty()) out += '\n';
      out += "[" + key.path + "]\n";
    }
    for (auto& entry : key.entries) {
      if (entry.value) {
        appendQuoted(out, entry.name);
        out += " = ";
        std::visit(ValueWriter{out}, *entry.value);
      } else {
        out += entry.line;
      }
      out += '\n';
    }
  }
  return out;
}

}  // namespace vr
