/*
 * Loads a run of texts with consecutive ids, whose length is itself a text; if that is no number,
 * the list is empty.
 */
#include "designer/format/values/style_text.h"

#include "framework/app/message.h"

namespace vr {

std::vector<std::string> styleTexts(uint32_t count, uint32_t first) {
  const std::string digits = resourceText(count);
  uint32_t number = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  std::vector<std::string> texts;
  for (uint32_t i = 0; i < number; ++i) {
    std::optional<std::string> text = QMLoadString(first + i);
    // A missing id ends the run early.
    if (!text) break;
    texts.push_back(std::move(*text));
  }
  return texts;
}

}  // namespace vr
