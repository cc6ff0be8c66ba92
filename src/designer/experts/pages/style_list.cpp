/*
 * Fills the list with the names of the styles and shows the picture of the selected one. A style's
 * number is its row and also its offset from the first bitmap: style 3 is bitmap 33.
 */
#include "designer/experts/pages/style_list.h"

#include "framework/app/message.h"
#include "platform/window/image_list.h"
#include "report/definition/format_styles.h"
#include "text_ids.h"

namespace vr {

void ReportStyleList::ShowStyle(int32_t style) {
  if (!preview_) preview_.Setup();
  for (uint32_t i = 0; i < kFormatStyleCount; ++i) AddString(resourceText(textId::reportStyles + i));
  SetCurSel(style);
  ShowPreview();
}

void ReportStyleList::ShowPreview() {
  constexpr int kFirstPicture = 30;  // The styles' pictures are the bitmaps 30 to 39.
  preview_.SetBitmap(LoadBitmap(std::to_string(kFirstPicture + GetCurSel())));
}

}  // namespace vr
