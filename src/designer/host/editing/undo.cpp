// The history lies with the main report, also for what is done in its subreports.
#include "designer/host/report_design.h"
#include "platform/com/safe_array.h"

namespace vr {
namespace {

// Lets a host ask what can be undone or redone, and carry out one step or several. The queries set
// a flag and, if it is true, hand out one name as a string or, in the Ex forms, all names as a
// zero-based array of strings in a VARIANT. An empty history is no error: the flag is false, and
// handNames leaves the descriptions alone.
Status handNames(const QMStringArray& names, VARIANT_BOOL& can, VARIANT& descriptions) {
  can = names.GetSize() > 0;
  if (!can) return {};
  const SAFEARRAYBOUND bound{uint32_t(names.GetSize()), 0};
  Variant texts;
  texts.parray = SafeArrayCreate(VT_BSTR, 1, &bound);
  if (!texts.parray) return E_OUTOFMEMORY;
  // Set only once the array exists, so that the variant never claims an array that could not be
  // created.
  texts.vt = VT_ARRAY | VT_BSTR;
  for (int32_t i = 0; i < int32_t(names.GetSize()); ++i)
    refuse(SafeArrayPutElement(texts.parray, &i, Bstr(names[i]).get()));
  return hand(std::move(texts), &descriptions);
}

}  // namespace

Status ReportDesign::canUndo(VARIANT_BOOL& can, BSTR& description) const {
  std::string name;
  // Cleared first, so that the caller gets null and no stale pointer when there is nothing to
  // undo.
  description = nullptr;
  can = object().GetUndoName(name);
  return can ? hand(name, &description) : Status();
}

Status ReportDesign::canRedo(VARIANT_BOOL& can, BSTR& description) const {
  std::string name;
  description = nullptr;
  can = object().GetRedoName(name);
  return can ? hand(name, &description) : Status();
}

Status ReportDesign::canUndoEx(VARIANT_BOOL& can, VARIANT& descriptions) const {
  QMStringArray names;
  object().GetUndoNames(names);
  return handNames(names, can, descriptions);
}

Status ReportDesign::canRedoEx(VARIANT_BOOL& can, VARIANT& descriptions) const {
  QMStringArray names;
  object().GetRedoNames(names);
  return handNames(names, can, descriptions);
}

Status ReportDesign::performUndo(Ready) {
  return object().Undo();
}

Status ReportDesign::performRedo(Ready) {
  return object().Redo();
}

Status ReportDesign::performUndoEx(Ready, int32_t count) {
  // The name is only fetched to learn whether a step is left. A count of 5 with 3 steps undoes 3
  // and succeeds; a failing step ends the loop, and those before it stay undone.
  for (std::string name; count > 0 && object().GetUndoName(name); --count)
    if (auto e = object().Undo()) return e;
  return {};
}

Status ReportDesign::performRedoEx(Ready, int32_t count) {
  for (std::string name; count > 0 && object().GetRedoName(name); --count)
    if (auto e = object().Redo()) return e;
  return {};
}

}  // namespace vr
