// Asks for a text.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace vr {

class CWnd;

// It begins with `text`. Nothing: the user has cancelled.
std::optional<std::string> askForText(CWnd* parent, uint32_t captionId, uint32_t promptId, std::string text,
                                      int mostLength = 255);

}  // namespace vr
