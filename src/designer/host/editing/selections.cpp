// What the tool bar does with all selected objects.
#include "designer/host/report_design.h"
#include "framework/draw/font_manager.h"
#include "framework/draw/logical_font.h"
#include "platform/base/enum_value.h"
#include "report/commands/formats/several_objects.h"
#include "report/commands/objects/clear_objects.h"
#include "report/definition/report_definition.h"

namespace vr {

// Turns one tool bar action on a selection into one command for the whole list. Each method checks
// its own argument first and then calls changeAll, which does nothing for an empty selection and
// otherwise submits the command with the objects and the remaining arguments. A bad argument is
// therefore refused even when nothing is selected, while a good one with an empty selection
// succeeds.
template <class Command, class... A>
Status ReportDesign::changeAll(const ObjectList& objects, A&&... arguments) {
  if (objects.objects().empty()) return {};
  return submit<Command>(objects.objects(), std::forward<A>(arguments)...);
}

Status ReportDesign::deleteReportObjects(Ready, const ObjectList& objects) {
  return changeAll<ClearObjectsCommand>(objects);
}

Status ReportDesign::changeMultipleObjectFont(Ready, const ObjectList& objects, IFontDisp* given) {
  if (!given) return E_INVALIDARG;
  ComPtr<IFont> font;
  // The host passes the dispatch interface of the font, but the font manager needs IFont. The
  // ComPtr releases it on each way out.
  if (const HRESULT h = given->QueryInterface(IFont::iid, font.outVoid()); failed(h)) return h;
  const LogicalFont* logical = report().GetFontManager()->GetFontFromOleFont(*font);
  if (!logical) return E_OUTOFMEMORY;
  // The command gets the character format, not a pointer to the manager's font.
  return changeAll<ChangeObjectsFontCommand>(objects, logical->GetCharFormat());
}

Status ReportDesign::changeMultipleObjectFontName(Ready, const ObjectList& objects, const std::string& name) {
  if (name.empty()) return E_INVALIDARG;
  return changeAll<ChangeObjectsFontNameCommand>(objects, name);
}

Status ReportDesign::changeMultipleObjectFontSize(Ready, const ObjectList& objects, int16_t size) {
  if (size <= 0) return E_INVALIDARG;
  return changeAll<ChangeObjectsFontSizeCommand>(objects, size);
}

Status ReportDesign::changeMultipleObjectFontStyle(Ready, const ObjectList& objects, VRChangeFontStyle style,
                                                   bool on) {
  // An enum from a host can hold a number that has no enumerator, so it is checked before it
  // reaches the command.
  if (!isKnownValue(style)) return E_INVALIDARG;
  return changeAll<ChangeObjectsFontStyleCommand>(objects, style, on);
}

Status ReportDesign::changeMultipleObjectAlignment(Ready, const ObjectList& objects, VRAlignment alignment) {
  if (!isKnownValue(alignment)) return QMSetError(error::invalidAlignment);
  return changeAll<AlignObjectsCommand>(objects, alignment);
}

}  // namespace vr
