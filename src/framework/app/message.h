// Texts from the resources, filled with arguments, and the boxes that show them.
//
//   %1s  a text   %2d  a 16-bit number   %3l  a 32-bit number   %4c  a character   %%  a percent sign
//
// A text uses each of the numbers 1 to k once, in any order; others are invalid. Nothing is written for an
// argument that is not given.
#pragma once
#include <concepts>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "errors.h"

namespace vr {

class CWnd;

struct MessageArgument : std::variant<std::string_view, int64_t, char32_t> {
  MessageArgument(std::string_view v) : variant(v) {}
  MessageArgument(const std::string& v) : variant(std::string_view(v)) {}
  MessageArgument(const char* v) : variant(v ? std::string_view(v) : std::string_view()) {}
  MessageArgument(char32_t v) : variant(v) {}
  MessageArgument(std::integral auto v) : variant(int64_t(v)) {}
};
using MessageArguments = std::initializer_list<MessageArgument>;

std::optional<std::string> QMLoadString(uint32_t id);  // Answers nothing if there is no such text.
std::string resourceText(uint32_t id);                 // Answers an empty text if there is no such text.
// The size is that of a buffer, which also holds a zero; arguments that do not fit end in "...".
std::optional<std::string> QMFormatPercentArgs(std::string_view format, MessageArguments,
                                               size_t size = std::string::npos);
std::optional<std::string> formatMessage(uint32_t id, MessageArguments);
// Also called QMLoadFormattedString.
template <class... A>
std::optional<std::string> QMFormatMessage(uint32_t id, const A&... arguments) {
  return formatMessage(id, {MessageArgument(arguments)...});
}
// A text of another module with its placeholders filled, see RegisterResourceModule.
std::optional<std::string> QMLoadModuleFormattedString(uint32_t id, uint16_t module, MessageArguments = {});

// ---- Boxes answer the id of the button, as IDOK; without a display that of their last one.

int QMMessageBox(CWnd* owner, std::string_view text, std::string_view caption, uint32_t style);
// The caption is the application's name.
int applicationMessageBox(std::string_view text, uint32_t style, CWnd* owner = nullptr);
int messageBox(CWnd* owner, uint32_t captionId, uint32_t textId, uint32_t style, MessageArguments);
template <class... A>
int QMMessageBoxFmt(CWnd* owner, uint32_t captionId, uint32_t textId, uint32_t style, const A&... arguments) {
  // Answers -1 if a text is missing.
  return messageBox(owner, captionId, textId, style, {MessageArgument(arguments)...});
}
template <class... A>
int QMMessageBoxIds(uint32_t captionId, uint32_t textId, uint32_t style, const A&... arguments) {
  return messageBox(nullptr, captionId, textId, style, {MessageArgument(arguments)...});
}
int showErrorCode(ErrorCode, MessageArguments);
template <class... A>
int QMShowErrorCode(ErrorCode code, const A&... arguments) {  // always shows something
  return showErrorCode(code, {MessageArgument(arguments)...});
}
bool QMPreloadLowMemoryMessage();  // Call it at start. Answers false if its texts are missing.
int QMShowLowMemoryMessage();      // needs no memory

}  // namespace vr
