// Finding things on a finished page: what lies at a point, a text, a group.
#include <ranges>

#include "output/formatting/formatted_page.h"
#include "report/bands/areas.h"
#include "report/fields/special_fields.h"
#include "report/sources/data_source_base.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// The earliest in reading order of those behind `from`, or going backwards the latest of those before it.
PFFormattedObject* neighbour(const PFFormattedSection& section, const PFFormattedObject* from, bool forward) {
  // The scan relies on no order within the list. Without a starting object it gives the first one
  // in the direction of the search, and null once nothing lies beyond.
  auto precedes = [&](const PFFormattedObject& a, const PFFormattedObject& b) {
    return forward ? a.IsBefore(b) : a.IsAfter(b);
  };
  PFFormattedObject* nearest = nullptr;
  for (auto& object : section.GetObjects())
    if ((!from || precedes(*from, *object)) && (!nearest || precedes(*object, *nearest)))
      nearest = object.get();
  return nearest;
}

// The position counts characters, or in an object that shows others the matches within them.
bool findForwards(const PFFormattedObject& object, const TextSearch& search, int32_t& position) {
  const std::vector<const PFFormattedObject*> within = object.ListObjectsWithin();
  if (within.empty()) return object.FindText(search, position);
  int32_t count = 0;
  // Counts the matches through all visible inner objects, from the start each time. Position 2
  // asks for the third match, and fewer matches give false. The step of one takes the inner search
  // past the match just found.
  for (const PFFormattedObject* one : within)
    for (int32_t at = 0; one->IsVisible() && findForwards(*one, search, at); ++at)
      if (count++ == position) return true;
  return false;
}

// Objects search only forwards. A negative position: anywhere.
bool findInObject(const PFFormattedObject& object, const TextSearch& search, int32_t& position,
                  bool forward) {
  if (!object.IsVisible()) return false;
  int32_t found = -1;
  if (forward) {
    if (int32_t at = std::max(position, 0); findForwards(object, search, at)) found = at;
  } else {
    // Keeps the last match before the position. With matches at 3, 9 and 15 and a position of 15,
    // found becomes 3, then 9, and 15 ends the loop. Forwards, a match at the position itself
    // counts, so a caller must step past the previous one.
    for (int32_t at = 0; findForwards(object, search, at) && at > found && (position < 0 || at < position);)
      found = at++;
  }
  if (found >= 0) position = found;
  return found >= 0;
}

// Group numbers count from 0 and levels from 1, so level 1 is group 0. A null field, or a group
// name that is not owned by the report, gives false.
bool namesGroup(const RDFieldDefinition* field, uint16_t level) {
  if (!field || !field->IsGroupNameField()) return false;
  auto& name = static_cast<const RDGroupNameFieldDefinition&>(*field);
  return name.GetGroupKind() == GroupOwner::Report && name.GetGroupNumber() + 1 == level;
}

bool showsGroupName(const PFFormattedSection& section, uint16_t level) {
  return std::ranges::any_of(section.GetObjects(), [&](auto& formatted) {
    const RDReportObject& object = formatted->GetReportObject();
    if (!object.IsTextObject()) return namesGroup(object.GetFieldDefinition(), level);
    return std::ranges::any_of(
        static_cast<const RDTextObject&>(object).GetFieldElements(),
        [&](auto* element) { return namesGroup(element->GetFieldDefinition(), level); });
  });
}

bool isHeaderOrDetails(const PFFormattedSection& section, uint16_t fromLevel) {
  return section.GetAreaKind() == AreaKind::Detail ||
         (section.GetAreaKind() == AreaKind::Group && section.IsHeader() && section.GetLevel() >= fromLevel);
}

// Whether the section stands before, in or behind the group; none when it is in no group of that level.
std::optional<std::strong_ordering> placeTo(const PFFormattedSection& section, const GroupPath& group) {
  // Only the outer group.count levels are compared, so sections of groups further in belong to the
  // group too. A path of 2, 3 stands before the group 2, 5, and a path of 2, 5 stands in it.
  DSDataSourceBase* source = section.GetDataSource();
  GroupPath own;
  if (!source || section.GetAreaKind() == AreaKind::Page || section.GetLevel() < group.count ||
      !source->GetGroupPathOfRecord(group.count, section.GetRecordNumber(), own))
    return {};
  return std::lexicographical_compare_three_way(own.entry.begin(), own.entry.begin() + own.count,
                                                group.entry.begin(), group.entry.begin() + group.count);
}

}  // namespace

// ---- In a section

// Hidden objects and empty fields let a click pass. Where nothing else lies, they still stand for their group.
PFFormattedObject* PFFormattedSection::HitTest(Point point) const {
  PFFormattedObject* hidden = nullptr;
  // Backwards, so that of overlapping objects the one later in the list wins. Lines and boxes
  // never count as hit.
  for (const auto& object : objects_ | std::views::reverse) {
    if (!object->ContainsPoint(point) || object->GetReportObject().IsDrawingObject()) continue;
    if (object->IsVisible()) return object.get();
    if (!hidden && object->IsNotSubreport()) hidden = object.get();
  }
  return hidden;
}

bool PFFormattedSection::FindText(const TextSearch& search, TextCursor& cursor, bool forward) const {
  const bool resumes = cursor.object >= 0 && size_t(cursor.object) < objects_.size();
  int32_t position = resumes ? cursor.position : -1;
  // The cursor holds an index in the list, while the search follows reading order. Only the object
  // it resumes in is searched from the cursor's position, the others from -1. An index out of
  // range starts the section anew, and a failed search leaves the cursor alone.
  for (const PFFormattedObject* object = resumes ? objects_[cursor.object].get()
                                                 : neighbour(*this, nullptr, forward);
       object; object = neighbour(*this, object, forward), position = -1) {
    if (!findInObject(*object, search, position, forward)) continue;
    cursor.object = IndexOf(object);
    cursor.position = position;
    return true;
  }
  return false;
}

bool PFFormattedSection::GetGroupPath(GroupPath& path, std::string* name) const {
  path = {};
  const bool hasGroup = GetAreaKind() == AreaKind::Group || GetAreaKind() == AreaKind::Report;
  return hasGroup && GetDataSource() &&
         GetDataSource()->GetGroupPathOfRecord(GetLevel(), GetRecordNumber(), path, name);
}

bool PFFormattedSection::MatchesGroupItem(const GroupPath& group) const {
  // A section that has no place relative to the group holds no ordering, which compares unequal,
  // so it does not match.
  return placeTo(*this, group) == std::strong_ordering::equal;
}

// ---- At a point

PFFormattedObject* PFFormattedPage::HitTest(Point point) const {
  PFFormattedObject* hidden = nullptr;
  for (auto at = sections_.rbegin(); at != sections_.rend(); ++at) {
    const PFFormattedSection& section = **at;
    if (section.IsTransient() || !section.GetRect().contains(point)) continue;
    PFFormattedObject* object = section.HitTest(point - section.position);
    if (object && object->IsVisible()) return object;
    // A visible object in an earlier section beats a hidden one in a later section that covers the
    // point too, so the search goes on.
    if (!hidden) hidden = object;
  }
  return hidden;
}

ErrorCode PFFormattedPage::GetObjectAt(Point point, RDReportObject*& object) const {
  const PFFormattedObject* hit = HitTest(point);
  object = hit ? &hit->GetReportObject() : nullptr;
  return hit ? 0 : QMSetError(error::noObjectAtPoint, QMSetError(error::nothingAtPoint));
}

ErrorCode PFFormattedPage::GetObjectInfoAt(const DSReportParameters& parent, Point point,
                                           DrillDownInfo& info) const {
  const PFFormattedObject* hit = HitTest(point);
  if (!hit) return QMSetError(error::noDrillDownAtPoint, QMSetError(error::nothingAtPoint));
  if (!hit->HasDrillDownPath()) return QMSetError(error::noDrillDownAtPoint);
  const ErrorCode failure = hit->GetDrillDownInfo(parent, point, info);
  // The page number and the place are filled in even after a failure, but a place already set by
  // the object is kept. A cancelled query is passed on unchanged, while other failures are
  // wrapped.
  info.pageNumber = number_;
  if (!info.place) info.place = point;
  return failure && failure != error::userCancelled ? QMSetError(error::pagePointQueryFailed, failure)
                                                    : failure;
}

ErrorCode PFFormattedPage::CallObjectAt(const DSReportParameters& parent, Point point,
                                        DSDataSourceBase*& source,
                                        Ref<DSReportParameters>& parameters) const {
  const PFFormattedObject* hit = HitTest(point);
  if (!hit) return QMSetError(error::noDrillDownAtPoint, QMSetError(error::nothingAtPoint));
  return hit->GetDrillDownParameters(parent, source, parameters);
}

// ---- Texts and groups

bool PFFormattedPage::FindText(const TextSearch& search, TextCursor& cursor, bool forward) const {
  const int32_t count = int32_t(sections_.size());
  // A negative section means to start at the page's first section, or backwards at its last. The
  // search does not wrap around, and the caller's cursor changes only on a match.
  TextCursor at = cursor.section >= 0 ? cursor : TextCursor{forward ? 0 : count - 1};
  for (; !search.text.empty() && at.section >= 0 && at.section < count;
       at = {at.section + (forward ? 1 : -1)}) {
    if (!sections_[at.section]->FindText(search, at, forward)) continue;
    cursor = at;
    return true;
  }
  return false;
}

PFFormattedSection* PFFormattedPage::FindSectionForGroup(uint32_t record, uint16_t level) const {
  PFFormattedSection* first = nullptr;
  for (auto& section : sections_) {
    if (section->GetRecordNumber() != record) continue;
    // Headers outside the level are passed over even if they show the same record. For level 2, a
    // level 1 header is returned only when the record has no header or details from level 2
    // inwards on this page.
    if (isHeaderOrDetails(*section, level)) return section.get();
    if (!first) first = section.get();
  }
  return first;
}

std::optional<PFFormattedPage::GroupMatch> PFFormattedPage::FindGroupSection(
    const GroupPath& group, const GroupSearch& search) const {
  // The limits in the search and the index in the result both count along this list, so with
  // countVisibleOnly placeholders have no number.
  std::vector<const PFFormattedSection*> counted;
  for (auto& section : sections_)
    if (!search.countVisibleOnly || !section->IsTransient()) counted.push_back(section.get());
  const int32_t last = int32_t(counted.size()) - 1, step = search.forward ? 1 : -1;
  const int32_t from = search.from >= 0 ? search.from : search.forward ? 0 : last;
  const int32_t to = search.to >= 0 ? std::min(search.to, last) : search.forward ? last : 0;

  std::optional<GroupMatch> fallback;
  // Going backwards from 5 to 2, the product at 5 is 3 and the loop goes on, while at 1 it is -1
  // and ends it. A start beyond the last section, or a page with no sections, reads nothing
  // outside the list.
  for (int32_t i = search.forward ? from : std::min(from, last); i >= 0 && (to - i) * step >= 0; i += step) {
    const PFFormattedSection& section = *counted[i];
    const auto place = section.IsTransient() ? std::nullopt : placeTo(section, group);
    if (!place) continue;
    // A section that shows the group's name ends the search at once. The fallback is the first
    // header or details in the group or, forwards and unless exact, the first behind it, marked
    // false because it is not in the group.
    if (*place == 0 && showsGroupName(section, group.count)) return GroupMatch{i, true};
    if (fallback || !isHeaderOrDetails(section, 0)) continue;
    if (*place == 0 || (*place > 0 && search.forward && !search.exact)) fallback = GroupMatch{i, *place == 0};
  }
  return fallback;
}

}  // namespace vr
