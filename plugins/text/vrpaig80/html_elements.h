// What elements, their attributes and styles mean for a text.
#pragma once
#include "plugins/text/vrpaig80/import_text.h"

namespace vr::textEngine {

enum class Stands : uint8_t { InLine, AsBlock, AsList, AsItem, AsRow, AsCell, AsBreak, Nowhere };

struct HtmlLevel {
  InheritedLook look;
  InheritedFormat format;
  Stands stands = Stands::InLine;
  bool isHidden = false, isInCell = false;
  bool keepsBlanks = false;
  bool isNumbered = false;  // whether the list in which it lies has numbers
  size_t list = 0;          // the level of that list
  int32_t nextNumber = 1;   // of a list's items
  double normalSize = 20;   // half points, of text without a size
};

// Makes the level of an element from that of the one in which it lies. The attributes are names and values in
// turn, and a null ends them.
void enterElement(HtmlLevel&, std::string_view name, const char* const* attributes);

}  // namespace vr::textEngine
