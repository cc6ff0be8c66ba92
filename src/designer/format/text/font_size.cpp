/*
 * Judges the size in a combo box in twips: 20 to 32760 pass, which is 1 to 1638 points, and a box
 * without a number gets its own message.
 */
#include "designer/format/text/font_size.h"

#include "framework/app/message.h"
#include "framework/choosers/font_combos.h"
#include "text_ids.h"

namespace vr {

std::string FontSizeFault(const QMFontSizeCombo& sizes) {
  constexpr int32_t kSmallest = 20, kLargest = 32760;  // twips
  const int32_t size = sizes.GetSize();
  if (size == QMFontSizeCombo::kNoNumber) return resourceText(textId::invalidNumber);
  return size < kSmallest || size > kLargest ? resourceText(textId::fontSizeOutOfRange) : "";
}

}  // namespace vr
