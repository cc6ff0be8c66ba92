// How large new objects become, in twips. A host asks before it places them.
#include "automation/fields/field_values.h"
#include "designer/host/report_design.h"
#include "framework/app/message.h"
#include "framework/app/module_app.h"
#include "framework/choosers/preview_file_dialog.h"
#include "framework/draw/font_manager.h"
#include "framework/draw/logical_font.h"
#include "framework/options/designer_options.h"
#include "platform/ole/dialogs.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "report/commands/formats/new_field_object.h"
#include "report/commands/formats/unbound_fields.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "report/objects/ole_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// Tells a host the width and height of an object that is still to be placed. Fields and texts are
// measured with the fonts for new objects, cross-tabs and subreports get constants, and pictures
// and OLE objects are built first so that their own extent can be read. Those last two end in
// keepForInsertion, which leaves the item with the report, and cancelInsertOleObject drops it
// again. Where a call returns early with an error or a cancel, width and height keep what the
// caller had in them.
constexpr Size kWithoutFont{1440, 200}, kCrossTab{1440, 200}, kSubreport{8640, 720};

Status handSize(Size size, int32_t& width, int32_t& height) {
  width = size.cx;
  height = size.cy;
  return {};
}

}  // namespace

// ---- Measured

Status ReportDesign::getFieldDefaultSize(RDFieldDefinition& field, int32_t& width, int32_t& height) const {
  return handSize(sizeOfNewField(report(), field), width, height);
}

Status ReportDesign::getSpecialVarDefaultSize(VRSpecialVarType type, int32_t& width, int32_t& height) const {
  RDSpecialVarFieldDefinition* field = nullptr;
  if (auto e = report().GetFieldManager().GetSpecialVarField(type, field)) return e;
  return getFieldDefaultSize(*field, width, height);
}

Status ReportDesign::getUnboundFieldDefaultSize(VRFieldValueType type, int32_t& width,
                                                int32_t& height) const {
  // A null kind, a missing font and a failed measurement all end in the same success status, with
  // width and height untouched, so the caller cannot tell them apart from the status.
  const UnboundKind* kind = findUnboundKind(FromAutomationValueType(type));
  const LogicalFont* font = GetNewObjectFont(*report().GetFontManager(), NewObjectFontSlot::Field);
  Size size;
  // A type without such fields is no error, and changes nothing.
  return kind && font && !measureUnboundField(*kind, *font, size) ? handSize(size, width, height) : Status();
}

Status ReportDesign::getTextObjectDefaultSize(int32_t& width, int32_t& height) const {
  constexpr int32_t kCharacters = 21;
  const LogicalFont* font = GetNewObjectFont(*report().GetFontManager(), NewObjectFontSlot::Text);
  if (!font) return handSize(kWithoutFont, width, height);
  // With an average character width of 120 twips this gives 21 * 120 = 2520 twips, and the height
  // of one line.
  return handSize({kCharacters * font->GetMetrics().aveCharWidth, font->GetMetrics().height}, width, height);
}

// ---- Fixed

Status ReportDesign::getCrossTabDefaultSize(int32_t& width, int32_t& height) const {
  return handSize(kCrossTab, width, height);
}

Status ReportDesign::getSubreportDefaultSize(int32_t& width, int32_t& height) const {
  return handSize(kSubreport, width, height);
}

// ---- Pictures and objects of other programs are made first, and wait in the report until they are placed.

Status ReportDesign::keepForInsertion(OwnedOleItem item, int32_t& width, int32_t& height) {
  Size size = RDOleObject::kSizeWithoutPicture;
  // Read before the item is handed over: item is empty after release(), and the messages pumped
  // below may replace what the report holds. Without an extent the constant stays.
  if (Size extent; item->GetExtentInTwips(extent)) size = extent;
  // The report owns the item from here on. An item still waiting from an earlier call that was
  // never placed is deleted.
  report().SetOleItem(item.release(), /*deleteOld=*/true);
  // The host's windows show that the dialog is gone. What they do may replace the item.
  if (QMModuleApp* app = QMGetModuleApp()) app->PumpMessages();
  return handSize(size, width, height);
}

Status ReportDesign::getPictureSize(Ready, HostWindow parent, int32_t& width, int32_t& height,
                                    VARIANT_BOOL& cancel) {
  cancel = 0;
  QMPreviewFileDialog dialog(true, "", "", OFN_HIDEREADONLY, resourceText(textId::imageFilter), parent);
  if (dialog.DoModal() != IDOK) {
    // Cancelling is not an error: the status is success, and only this flag tells the host to
    // place nothing.
    cancel = 1;
    return {};
  }
  OwnedOleItem item(new RDOleItem(object()));
  {
    const CWaitCursor wait;
    // On failure the report has not been touched yet and keeps whatever item it had.
    if (auto e = item->CreateFromPictureFile(dialog.GetPathName())) return e;
  }
  return keepForInsertion(std::move(item), width, height);
}

Status ReportDesign::getOleSize(Ready, int32_t& width, int32_t& height, VARIANT_BOOL& cancel) {
  COleInsertDialog dialog;
  cancel = dialog.DoModal() != IDOK;
  if (cancel) return {};
  OwnedOleItem item(new RDOleItem(object()));
  // The lambda limits the wait cursor to the creation, so that it has ended before the message box
  // or the pumped messages.
  const bool made = [&] {
    const CWaitCursor wait;
    return dialog.CreateItem(*item);
  }();
  if (made) return keepForInsertion(std::move(item), width, height);
  // The user learns of the failure from the message box, the host sees the same as after a cancel.
  cancel = 1;
  applicationMessageBox(resourceText(textId::objectNotCreated), MB_OK | MB_ICONEXCLAMATION);
  return {};
}

Status ReportDesign::cancelInsertOleObject() const {
  report().SetOleItem(nullptr, /*deleteOld=*/true);
  return {};
}

}  // namespace vr
