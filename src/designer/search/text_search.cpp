/*
 * Looks for a text in the objects of a report and passes the hits on as a ChangeFindResult notice.
 * Both searches begin with the list from ListObjects() and test its objects with Matches(), which
 * wants the text in the object and the object in a section that is in sight. FindNext() remembers
 * its place in last_ from one call to the next, while MarkAll() leaves that place alone. Hits and
 * failures go out through Report(), which shows a message instead of sending an empty notice.
 */
#include "designer/search/text_search.h"

#include <algorithm>

#include "engine/grids/object/grid_object.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/options/options_store.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"
#include "platform/window/message_box.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/objects/subreport_object.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// Tries the sought text at each character of the shown one. With whole words on, a hit counts only
// if neither neighbour is a letter or digit: "art" is found in "art 5" but not in "part", where
// the "p" before it rules it out.
bool shows(std::string shown, std::string sought) {
  const RecentStringList& settings = GetRecentStringList();
  if (!settings.matchCase) {
    shown = upperText(shown);
    sought = upperText(sought);
  }
  // 0 stands for the edge of the text. It is not alphanumeric, so a word at the very start or end
  // counts as whole.
  char32_t before = 0;
  for (size_t at = 0;;) {
    if (std::string_view(shown).substr(at).starts_with(sought)) {
      size_t end = at + sought.size();
      const char32_t behind = end < shown.size() ? nextCharacter(shown, end) : 0;
      if (!settings.wholeWord || (!IsCharAlphaNumeric(before) && !IsCharAlphaNumeric(behind))) return true;
    }
    if (at >= shown.size()) return false;
    // This also moves `at` on by one whole character, so no comparison begins in the middle of
    // one, and the loop comes to its end.
    before = nextCharacter(shown, at);
  }
}

// A grid shows the fields and texts of its headings and cells.
bool gridShows(const RDGridObject& grid, const std::string& sought);

// The first case that fits decides. While the designer shows object names, only the name is
// compared, so a grid then matches by its own name and its cells are not looked at. Otherwise a
// grid comes back here through gridShows() for each of its parts.
bool objectShows(RDReportObject& object, const std::string& sought) {
  if (GetNewReportOptions().ShowObjectsNames) return shows(object.GetName(), sought);
  if (const RDFieldDefinition* field = object.IsFieldObject() ? object.GetFieldDefinition() : nullptr)
    return shows(field->IsDatabaseField() ? field->GetName() : field->GetDescriptiveName(), sought);
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object)) return shows(text->GetText(), sought);
  if (const auto* subreport = dynamic_cast<const RDSubreportObject*>(&object))
    return subreport->GetSubreportDocument() &&
           shows(subreport->GetSubreportDocument()->GetReportName(), sought);
  const auto* grid = dynamic_cast<const RDGridObject*>(&object);
  return grid && gridShows(*grid, sought);
}

bool gridShows(const RDGridObject& grid, const std::string& sought) {
  const RDGridObjectDefinition& definition = grid.GetDefinition();
  // A heading may lack a label or a total, so null simply counts as no match.
  const auto found = [&](RDReportObject* object) {
    return object && objectShows(*object, sought);
  };
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetCount(axis); ++i)
      if (found(definition.GetAt(axis, i)->GetLabel()) || found(definition.GetAt(axis, i)->GetTotal()))
        return true;
  for (size_t i = 0; i < definition.GetCellCount(); ++i)
    for (size_t j = 0; j < definition.GetCellAt(i)->GetObjectCount(); ++j)
      if (found(definition.GetCellAt(i)->GetObjectAt(j))) return true;
  return false;
}

// A section is out of sight if it or its area is suppressed, or if the area is hidden for
// drill-down, unless the designer shows hidden sections anyway.
bool isInSight(const RDSection& section) {
  if (GetNewReportOptions().ShowHiddenSectionInEditWin) return true;
  const RDSectionOptions& area = section.GetArea()->GetOptions();
  return !section.GetSectionOptions()->suppress && !area->suppress && !area->hideForDrillDown;
}

}  // namespace

std::vector<RDReportObject*> DesignerFind::ListObjects() const {
  std::vector<RDReportObject*> all;
  for (const RDSection* section : report_.GetReportDefinition()->GetSections()) {
    // Only the objects added from here on are sorted, by y and then by x, so the sections keep
    // their own order. Objects at (500, 0), (100, 0) and (0, 200) come out as 100, 500, 0.
    const size_t first = all.size();
    for (const auto& object : section->GetObjects()) all.push_back(object.get());
    std::ranges::stable_sort(all.begin() + ptrdiff_t(first), all.end(), {}, [](const RDReportObject* object) {
      return std::pair(object->GetPosition().y, object->GetPosition().x);
    });
  }
  return all;
}

void DesignerFind::FindNext(CWnd& dialog, const std::string& text, bool down) {
  std::vector<RDReportObject*> objects = ListObjects();
  if (!down) std::ranges::reverse(objects);
  // The search begins behind the last object found, starts over at the end of the report, and ends with that
  // object, which may be the only match.
  const auto last = std::ranges::find(objects, last_);
  const auto next = last == objects.end() ? objects.begin() : last + 1;
  // With A B C D and B found last, the order becomes C D A B and beforeEnd is 2. A hit on A has
  // index 2, so the search has passed the end; a hit on D has index 1 and has not. If last_ is not
  // in the list, beforeEnd is the full size and the message about starting over stays away.
  const ptrdiff_t beforeEnd = objects.end() - next;
  std::rotate(objects.begin(), next, objects.end());

  const auto found =
      std::ranges::find_if(objects, [&](RDReportObject* object) { return Matches(*object, text); });
  // Whoever goes on from an object is told that the search has started over.
  if (beforeEnd < std::ssize(objects) && found - objects.begin() >= beforeEnd)
    QMMessageBoxFmt(&dialog, textId::passedEndOfFile, textId::passedEndOfFile, MB_OK | MB_ICONINFORMATION);
  if (found == objects.end()) return Report(dialog, text, {});
  last_ = *found;
  // A program may have deleted it while the message was open.
  const std::vector<RDReportObject*> left = ListObjects();
  if (std::ranges::find(left, *found) != left.end()) Report(dialog, text, {*found});
}

void DesignerFind::MarkAll(CWnd& dialog, const std::string& text) {
  std::vector<RDReportObject*> objects = ListObjects();
  std::erase_if(objects, [&](RDReportObject* object) { return !Matches(*object, text); });
  Report(dialog, text, std::move(objects));
}

bool DesignerFind::Matches(RDReportObject& object, const std::string& text) {
  return objectShows(object, text) && isInSight(*object.GetSection());
}

void DesignerFind::Report(CWnd& dialog, const std::string& text, std::vector<RDReportObject*> found) {
  if (found.empty()) {
    QMMessageBoxFmt(&dialog, textId::designerTitle, textId::textNotFoundInReport, MB_OK | MB_ICONEXCLAMATION,
                    text);
    return;
  }
  FindResultNotice notice;
  notice.found = std::move(found);
  // The notice is a local object, so its address is good only until Notify() returns.
  report_.GetReportDefinition()->Notify(ChangeFindResult, &notice);
}

}  // namespace vr
