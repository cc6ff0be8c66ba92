// Asks for a text.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vr {

class CWnd;

// Asks the user for a text in a dialog. The text begins as `text`, and has `mostLength` characters at most;
// 0: any number. Nothing: the user has cancelled.
std::optional<std::string> askForText(CWnd* parent, std::string_view caption, std::string_view prompt,
                                      std::string text, int mostLength = 255);
// The same with texts of the resources. Nothing also if one of them is missing.
std::optional<std::string> askForText(CWnd* parent, uint32_t captionId, uint32_t promptId, std::string text,
                                      int mostLength = 255);

}  // namespace vr
