// Makes a text from a template with the placeholders %1, %2 and so on.
//
//   (SMessageFormat("%2, %1") << "A" << 7).getText()  is  "7, A"
//
// An argument takes the place of the first placeholder with its number, or else goes to the end. A
// placeholder without an argument disappears. A percent sign before anything but a digit is text, with that
// character.
#pragma once
#include <vector>

#include "mxlib/text/string_conv.h"

namespace vr {

class SMessageFormat {
 public:
  explicit SMessageFormat(uint32_t messageId);  // An id without a text gives the empty template.
  explicit SMessageFormat(SString text);
  // A copy has only the template, without the arguments; a test holds that. This one has lost x, too:
  //
  //   SMessageFormat message = SMessageFormat(id) << x;
  SMessageFormat(const SMessageFormat& other) : SMessageFormat(other.template_) {}
  SMessageFormat& operator=(const SMessageFormat&) = delete;

  // Inserts the next argument: a text, a character or a number.
  template <class Argument>
  SMessageFormat& operator<<(const Argument& argument) {
    pieces_[findPlaceholder(++argumentCount_)] << argument;
    return *this;
  }
  SString getText() const;
  SString getTrimmedText() const;
  void dump() const;  // Writes each piece as a line to the standard output.

 private:
  void split();
  size_t findPlaceholder(int number) const;

  SString template_;
  std::vector<SString> placeholders_;
  std::vector<SString> pieces_;  // The text before each placeholder with its arguments, and the rest.
  int argumentCount_ = 0;
};

SString& assignText(SString&, const SMessageFormat&);  // Replaces the string by the message's text.

}  // namespace vr
