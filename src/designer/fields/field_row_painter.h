// Draws the rows of lists that offer fields: a picture for the kind of each, and the text behind it.
#pragma once
#include <optional>

#include "designer/fields/field_list_item.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/font.h"
#include "platform/window/controls.h"

namespace vr {

class FieldRowPainter {
 public:
  // Report fields stand below a heading, unless the list has none.
  explicit FieldRowPainter(bool withHeadings);

  int GetTextIndent(const VFieldListItem*) const;  // 0 for a row without a picture
  void Draw(const DRAWITEMSTRUCT&, const VFieldListItem*, std::string_view text, const LOGFONT&) const;
  // The row is as wide as the list, and no lower than the pictures.
  static void Measure(MEASUREITEMSTRUCT&, const CWnd& list);

 private:
  struct Look;
  const Look* lookOf(const VFieldListItem*) const;
  int indentOf(const Look&) const;

  const bool withHeadings_;
  const std::optional<Bitmap> kinds_, heading_;
};

}  // namespace vr
