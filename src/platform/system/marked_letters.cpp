/*
 * Passes a text through ICU's composing and decomposing normalizers and gathers the results that
 * differ from it.
 */
#include "platform/system/marked_letters.h"

#include <unicode/unorm2.h>

#include <algorithm>

#include "platform/base/text.h"

namespace vr {

std::vector<std::string> otherFormsOf(std::string_view text) {
  std::vector<std::string> forms;
  // ASCII has nothing to join or split.
  if (std::ranges::all_of(text, [](char c) { return uint8_t(c) < 0x80; })) return forms;
  const std::u16string given = toUtf16(text);
  for (const auto& getForm : {unorm2_getNFCInstance, unorm2_getNFDInstance}) {
    // Splitting lengthens a text: "é" grows from one unit to two. A form that cannot be made is
    // left out.
    constexpr size_t kMostForOne = 4;  // characters
    std::u16string form(given.size() * kMostForOne, u'\0');
    UErrorCode status = U_ZERO_ERROR;
    const int32_t length = unorm2_normalize(getForm(&status), given.data(), int32_t(given.size()),
                                            form.data(), int32_t(form.size()), &status);
    if (U_FAILURE(status)) continue;
    form.resize(size_t(length));
    if (form != given) forms.push_back(fromUtf16(form));
  }
  return forms;
}

}  // namespace vr
