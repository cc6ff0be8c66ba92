#include "mxlib/text/message_format.h"

#include <algorithm>
#include <iostream>

#include "mxlib/system/res_manager.h"

namespace vr {

SMessageFormat::SMessageFormat(uint32_t messageId) : SMessageFormat(SResManager::LoadString(messageId)) {}

SMessageFormat::SMessageFormat(SString text) : template_(std::move(text)) {
  split();
}

void SMessageFormat::split() {
  SStringIterator start(template_), walk(template_);
  while (!walk.find('%').isAtEnd()) {
    SStringIterator percent = walk;
    if (!(*++walk).isDigit()) {
      walk.advance(1);  // if there is one: the text may end with the percent sign
      continue;
    }
    while ((*walk).isDigit()) ++walk;
    pieces_.push_back(template_.getSubString(start, percent));
    placeholders_.push_back(template_.getSubString(percent, walk));
    start = walk;
  }
  pieces_.push_back(template_.getRight(start));
}

size_t SMessageFormat::findPlaceholder(int number) const {
  return std::ranges::find(placeholders_, SString("%" + std::to_string(number))) - placeholders_.begin();
}

SString SMessageFormat::getText() const {
  SString text;
  for (auto& piece : pieces_) text += piece;
  return text;
}

SString SMessageFormat::getTrimmedText() const {
  SString text = getText();
  text.trim();
  return text;
}

void SMessageFormat::dump() const {
  for (auto& piece : pieces_) std::cout << piece.native() << '\n';
}

SString& assignText(SString& string, const SMessageFormat& message) {
  return string = message.getText();
}

}  // namespace vr
