// Texts in the order of the user's language.
#pragma once
#include "mxlib/text/string.h"

namespace vr {

// Answers below 0, 0 or above 0. A null text is the empty one.
int SStringCompare(const SString&, const SString&);

// A string whose comparisons and searches ignore letter case.
class SStringCaseInsensitive : public SString {
 public:
  using SString::SString;
  SStringCaseInsensitive(SString text) : SString(std::move(text)) {}

  bool operator<(const SStringCaseInsensitive& other) const { return compare(other) < 0; }
  bool operator==(const SStringCaseInsensitive& other) const { return compare(other) == 0; }
  SStringIterator find(const SString&) const;  // Answers the end if the text does not occur.

 private:
  int compare(const SString&) const;
};

}  // namespace vr
