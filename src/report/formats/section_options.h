// Whether and where an area or a section prints.
//
//   255 { 254 { values } eleven formulas }
#pragma once
#include "report/bands/band_place.h"
#include "report/formats/format.h"
#include "report/formats/highlighting.h"

namespace vr {

// clang-format off
enum class SectionOption : uint8_t {
  Suppress, HideForDrillDown, NewPageBefore, NewPageAfter, KeepTogether, SuppressIfBlank,
  ResetPageNumberAfter, PrintAtBottomOfPage, UnderlaySection, BackColor, AreaValue,
  FreeFormPlacement, ReserveMinimumPageFooter,  // these two have no formula
};
// clang-format on

struct RDSectionOptionsInstance {
  RDSectionOptionsInstance() = default;
  RDSectionOptionsInstance(AreaKind, bool header, bool isSection);  // Has the defaults of such a band.

  AreaKind kind = AreaKind::None;
  bool header = true, isSection = false;
  bool suppress = false, hideForDrillDown = false;  // both are stored as their opposite
  bool newPageBefore = false, newPageAfter = false;
  bool keepTogether = false;
  bool suppressIfBlank = false;
  bool resetPageNumberAfter = false;
  bool printAtBottomOfPage = false;
  bool underlaySection = false;
  Color backColor = kNoColour;
  // Twips by which an area's sections stand further to the right, or to the left below 0. Only stored reports
  // bring it: nothing here sets it.
  int32_t areaValue = 0;
  bool freeFormPlacement = true;  // objects need not hang on guidelines
  bool reserveMinimumPageFooter = false;
  bool operator==(const RDSectionOptionsInstance&) const = default;

  bool Applies(SectionOption) const;
};
template <>
const FormatTable<RDSectionOptionsInstance>& formatTable();

class RDSectionOptions : public RDFormat<RDSectionOptionsInstance, SectionOption> {
 public:
  RDSectionOptions() = default;
  RDSectionOptions(AreaKind kind, bool header, bool isSection) : RDFormat({kind, header, isSection}) {}
  // The copy has free-form placement, and lacks the area value. For the latter no reason is known; a test
  // holds it. Where the value must stay, use Assign.
  RDSectionOptions(const RDSectionOptions&);
  RDSectionOptions& operator=(const RDSectionOptions&) = delete;
  void Assign(const RDSectionOptions&);  // Copies the area value too, and sets free-form placement.

  // Copies the value of an option and a duplicate of its formula.
  void CopyOption(SectionOption, const RDSectionOptions& from);
  void ClearOption(SectionOption);  // Switches it off, and removes its formula.
  // For a merge with the section below: what happens after that one then happens after this one.
  void MoveBreakOptionsFrom(RDSectionOptions&);
  virtual bool IsCombined() const { return false; }  // True for an area and its only section, edited as one.
  virtual bool Applies(SectionOption option) const { return values()->Applies(option); }
};

// An area and its only section, edited as one.
class RDCombinedSectionOptions : public RDSectionOptions {
 public:
  RDCombinedSectionOptions(const RDSectionOptions& area, const RDSectionOptions& section);
  void SplitInto(RDSectionOptions& area, RDSectionOptions& section) const;
  bool IsCombined() const override { return true; }
  bool Applies(SectionOption) const override;
};

}  // namespace vr
