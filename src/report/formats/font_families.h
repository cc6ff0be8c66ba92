// The faces that a device offers, by the names that people see: "Face", or "Face (Script)".
#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "framework/draw/char_format.h"

namespace vr {

class CDC;

class FontFamilyList {
 public:
  void Fill(CDC&, uint8_t charSet = 1);                            // Character set 1 means all of them.
  const FontCharFormat* Find(std::string_view displayName) const;  // in any letter case
  size_t GetCount() const { return entries_.size(); }
  std::string GetDisplayName(size_t index) const;

  bool fixedPitchOnly = false, ignoreScripts = false;  // Set them before Fill.

 private:
  std::vector<FontCharFormat> entries_;
  std::unordered_map<std::string, size_t> byName_;
};

}  // namespace vr
