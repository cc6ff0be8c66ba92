// The standard font object, as clients set and receive it: IFont, IFontDisp, and IPropertyNotifySink for its
// changes.
#pragma once
#include <string>

#include "platform/com/com_ptr.h"
#include "platform/com/interfaces.h"

namespace vr {

inline constexpr int32_t DISPID_FONT_NAME = 0, DISPID_FONT_SIZE = 2, DISPID_FONT_BOLD = 3,
                         DISPID_FONT_ITALIC = 4, DISPID_FONT_UNDER = 5, DISPID_FONT_STRIKE = 6,
                         DISPID_FONT_WEIGHT = 7, DISPID_FONT_CHARSET = 8;

struct FONTDESC {
  std::string name = "MS Sans Serif";
  CURRENCY size{82500};  // 8.25 points
  int16_t weight = 400, charset = 0;
  bool italic = false, underline = false, strikethrough = false;
  bool operator==(const FONTDESC&) const = default;
};
ComPtr<IFont> OleCreateFontIndirect(const FONTDESC&);
FONTDESC describe(IFont&);  // Works for any implementation of IFont.
// Makes the object another font without telling those who listen to it. False for what OleCreateFontIndirect
// has not made.
bool describeAnew(IFont&, const FONTDESC&);

}  // namespace vr
