/*
 * Turns resource ids and arguments into text, and shows text in message boxes. A format is first
 * split into pieces and checked as a whole, then joined with its arguments within a size limit, so
 * an invalid format yields no text rather than half of one. The box functions build on this and
 * differ in what they do when a text is missing: give up with -1, or fall back to a fixed wording.
 * The low-memory message goes another way, through views of the resources that
 * QMPreloadLowMemoryMessage has read before.
 */
#include "framework/app/message.h"

#include <bitset>
#include <charconv>
#include <cstdio>
#include <vector>

#include "framework/app/module_app.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "platform/window/message_box.h"

namespace vr {
namespace {

constexpr size_t kMostArguments = 10;

// A stretch of the format, and the placeholder that ends it.
struct Piece {
  std::string_view literal;
  char type = 0;  // 0: none
  size_t argument = 0;
};

// Cuts the format at each placeholder. "%2d of %1s" gives an empty literal with type d and
// argument 1, then " of " with type s and argument 0, then an empty last piece without a type.
// Answers nothing if a placeholder is invalid.
std::optional<std::vector<Piece>> piecesOf(std::string_view format) {
  std::vector<Piece> pieces;
  std::bitset<kMostArguments> used;
  for (size_t percent; (percent = format.find('%')) != format.npos;) {
    std::string_view rest = format.substr(percent + 1);
    if (rest.starts_with('%')) {
      pieces.push_back({format.substr(0, percent + 1)});
      format = rest.substr(1);
      continue;
    }
    size_t number = 0;
    auto digits = size_t(std::from_chars(rest.data(), rest.data() + rest.size(), number).ptr - rest.data());
    // No digits, or a number too large to parse, leave the number at 0 and end here as well. The
    // range must be tested before the bitset is indexed.
    if (number < 1 || number > kMostArguments || used[number - 1]) return {};
    // The type letter has to follow the digits directly. If none of the four letters is left, the
    // search gives npos, which differs from digits too.
    if (rest.find_first_of("cdls") != digits) return {};
    used.set(number - 1);
    pieces.push_back({format.substr(0, percent), rest[digits], number - 1});
    format = rest.substr(digits + 1);
  }
  // With k numbers used, they are 1 to k just when no bit from k upward is set. For %1 and %3 the
  // bits are 101 and the count is 2, so a bit remains after the shift and the format is refused.
  if ((used >> used.count()).any()) return {};  // a number was left out
  pieces.push_back({format});
  return pieces;
}

// A text is written as it is, whatever the placeholder: error records hold their numbers as text.
std::string textOf(const MessageArgument& argument, char type) {
  if (auto* text = std::get_if<std::string_view>(&argument)) return std::string(*text);
  auto* number = std::get_if<int64_t>(&argument);
  int64_t value = number ? *number : std::get<char32_t>(argument);
  // The casts keep the low bits only: 70000 comes out as 4464 for d, but whole for l. A number
  // under s is written in full, while a char32_t under s is written as a character.
  if (type == 'd') return std::to_string(int16_t(value));
  if (type == 'l') return std::to_string(int32_t(value));
  if (type == 's' && number) return std::to_string(value);
  std::string character;
  appendCharacter(character, char32_t(value));
  return character;
}

// With room for 10 bytes, a text of 12 is cut to at most 7 and gets the dots. When no part of the
// text would fit before the dots, nothing is added, not even the dots.
void appendShortened(std::string& to, std::string_view text, size_t room) {
  constexpr std::string_view kMore = "...";
  if (text.size() <= room) {
    to += text;
  } else if (room > kMore.size()) {
    std::string_view head = cutText(text, room - kMore.size());
    if (!head.empty()) to.append(head).append(kMore);
  }
}

std::optional<std::string> formatted(const std::optional<std::string>& format, MessageArguments arguments) {
  return format ? QMFormatPercentArgs(*format, arguments) : std::nullopt;
}

}  // namespace

std::optional<std::string> QMLoadString(uint32_t id) {
  return LoadString(id);
}

std::string resourceText(uint32_t id) {
  return LoadString(id).value_or("");
}

std::optional<std::string> QMFormatPercentArgs(std::string_view format, MessageArguments arguments,
                                               size_t size) {
  auto pieces = piecesOf(format);
  if (!pieces) return {};
  // One byte is kept for the closing zero, and a size of 0 leaves no room at all. What is added
  // below must stay within this limit, since the unsigned subtraction would otherwise wrap to a
  // huge room.
  size_t most = size ? size - 1 : 0;
  std::string text;
  for (const Piece& piece : *pieces) {
    text += cutText(piece.literal, most - text.size());
    if (piece.type && piece.argument < arguments.size())
      appendShortened(text, textOf(arguments.begin()[piece.argument], piece.type), most - text.size());
  }
  return text;
}

std::optional<std::string> formatMessage(uint32_t id, MessageArguments arguments) {
  return formatted(LoadString(id), arguments);
}

std::optional<std::string> QMLoadModuleFormattedString(uint32_t id, uint16_t module,
                                                       MessageArguments arguments) {
  QMModuleApp* app = QMGetModuleApp();
  return formatted(app ? app->LoadModuleString(id, module) : LoadString(id), arguments);
}

// ---- Boxes

int QMMessageBox(CWnd* owner, std::string_view text, std::string_view caption, uint32_t style) {
  return MessageBox(owner, text, caption, style);
}

int applicationMessageBox(std::string_view text, uint32_t style, CWnd* owner) {
  QMModuleApp* app = QMGetModuleApp();
  return QMMessageBox(owner, text, app ? app->applicationName : resourceText(error::errorCaption.value),
                      style);
}

int messageBox(CWnd* owner, uint32_t captionId, uint32_t textId, uint32_t style, MessageArguments arguments) {
  auto caption = LoadString(captionId), text = formatMessage(textId, arguments);
  return caption && text ? QMMessageBox(owner, *text, *caption, style) : -1;
}

int showErrorCode(ErrorCode code, MessageArguments arguments) {
  constexpr uint32_t kGroupBits = 0xFFC0;  // each 64 ids share a caption: the first of them
  // Only the low 16 bits of the code choose the texts. Id 130, for example, takes its caption from
  // id 128.
  auto id = uint16_t(code.value);
  std::string caption = resourceText(id & kGroupBits), text = formatMessage(id, arguments).value_or("");
  if (caption.empty()) caption = "Error";
  if (text.empty()) text = "Error code " + std::to_string(id);
  return QMMessageBox(nullptr, text, caption, MB_ICONEXCLAMATION);
}

// Once the resources are read, their texts are had without any memory.
bool QMPreloadLowMemoryMessage() {
  return !guarded([] {
    bool found =
        resources().textView(error::memoryFull.value) && resources().textView(error::errorCaption.value);
    return found ? ErrorCode() : error::systemResourcesLow;
  });
}

int QMShowLowMemoryMessage() {
  // Views are used here instead of LoadString, which answers a string of its own and might have to
  // allocate it. They need not end in a zero, hence the explicit lengths when printing.
  std::string_view text = resources().textView(error::memoryFull.value).value_or("");
  std::string_view caption = resources().textView(error::errorCaption.value).value_or("");
  try {
    return QMMessageBox(nullptr, text, caption, MB_ICONEXCLAMATION);
  } catch (const std::bad_alloc&) {  // not even enough for a window
    std::fprintf(stderr, "%.*s: %.*s\n", int(caption.size()), caption.data(), int(text.size()), text.data());
    return IDOK;
  }
}

}  // namespace vr
