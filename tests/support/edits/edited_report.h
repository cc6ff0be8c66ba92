// Reports that random edits work on, and the choices of such edits.
#pragma once
#include <random>
#include <span>

#include "report/objects/design.h"

namespace vr {

// All choices of one edit follow from its seed and from the report. So a sequence of edits stays meaningful
// when some are left out.
class Choices {
 public:
  explicit Choices(uint32_t seed) : random_(seed) {}
  int32_t between(int32_t least, int32_t most) {
    return least + int32_t(random_() % uint32_t(most - least + 1));
  }
  bool oneIn(int32_t count) { return between(1, count) == 1; }
  template <class List>
  auto& from(const List& list) {  // The list must not be empty.
    return list[size_t(between(0, int32_t(std::size(list)) - 1))];
  }

 private:
  std::minstd_rand random_;
};

enum class EditedKind { New, Full, Labels, Subreport, Guided, CrossTabs };
inline constexpr EditedKind kEditedKinds[] = {EditedKind::New,    EditedKind::Full,
                                              EditedKind::Labels, EditedKind::Subreport,
                                              EditedKind::Guided, EditedKind::CrossTabs};

class EditedReport : public Design {
 public:
  explicit EditedReport(EditedKind);

  std::vector<RDReportObject*> objects() const;          // those of all sections
  std::vector<RDReportObject*> objectsAndCells() const;  // and those that stand in grids
  RDReportObject* anyObject(Choices&) const;             // null if there is none
  RDSection& anySection(Choices&) const;
  // One of the columns, or now and then a formula or an SQL expression that groups and summaries can rest on.
  enum class Values { Any, Numbers };
  RDFieldDefinition& anyValue(Choices&, std::span<const char* const> columns, Values = Values::Any) const;
  static Point anyPoint(Choices&);  // Now and then it lies outside of all sections.
  static Rect anyRect(Choices&);
  // A section at or below the given one, with a point in it.
  std::pair<RDSection*, Point> anyEnd(Choices&, const RDSection& start, Point) const;
  std::string stored() const;  // see stored_form.h
};

}  // namespace vr
