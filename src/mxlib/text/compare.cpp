#include "mxlib/text/compare.h"

#include "platform/system/locale.h"

namespace vr {

int SStringCompare(const SString& a, const SString& b) {
  return CompareString(LOCALE_USER_DEFAULT, 0, a.c_str(), b.c_str());
}

int SStringCaseInsensitive::compare(const SString& other) const {
  return CompareString(LOCALE_USER_DEFAULT, NORM_IGNORECASE, c_str(), other.c_str());
}

SStringIterator SStringCaseInsensitive::find(const SString& text) const {
  // A letter can take more bytes in one case than in the other, so the position goes by its index.
  SString lower = toLower(native());
  return SStringIterator(*this).advance(lower.getIndex(lower.find(toLower(text.native()))));
}

}  // namespace vr
