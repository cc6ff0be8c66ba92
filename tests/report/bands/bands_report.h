// A test report with objects that are no more than their kind and their rectangle.
#pragma once
#include <doctest/doctest.h>

#include "report/bands/layout_edits.h"
#include "report/bands/rulers.h"
#include "report/formats/border.h"
#include "report/objects/drawing_object.h"
#include "support/full_report.h"

namespace vr {

using Codes = std::vector<int32_t>;

// Answers the report's questions from public fields, which a test can change at any time after the
// object is placed.
class PlainObject : public RDReportObject {
 public:
  PlainObject(RDSection& section, ObjectTrait traits) : RDReportObject(&section), kind_{.traits = traits} {
    designBorder().edit().keepsGap = false;
  }
  const ObjectKind& kind() const override { return kind_; }
  std::optional<int32_t> GetBaseline() const override { return baseline; }
  bool CanResize() const override { return resizable; }
  void GetUsedFields(FieldCollector& fields, FieldWalk walk) const override {
    used.EnumerateFields(fields, walk);
  }

  std::optional<int32_t> baseline;
  bool resizable = true;
  // The field this object counts as using. GetUsedFields just passes the question on to it.
  FieldReference used;

 private:
  ObjectKind kind_;
};

class BandsReport : public TestReport {
 public:
  // Lets tests write report->X for the definition and report.x for the helpers here. A const
  // report still gives a definition that can be changed.
  RDReportDefinition* operator->() const { return &definition(); }

  // Throws on an unknown abbreviation, so a misspelt name stops the test instead of yielding a
  // null section.
  RDSection& section(std::string_view abbreviation) const {
    for (RDSection* one : definition().GetSections())
      if (one->GetAbbreviation() == abbreviation) return *one;
    throw std::out_of_range(std::string(abbreviation));
  }
  std::string order() const { return abbreviations(definition().GetSections()); }
  static std::string abbreviations(const std::vector<RDSection*>& sections) {
    std::string all;
    for (const RDSection* one : sections) all += (all.empty() ? "" : " ") + one->GetAbbreviation();
    return all;
  }
  // Tests call it once before the step they check, to drop the codes of their own set-up.
  Codes told() { return std::exchange(changes, {}); }  // since it was last asked

  // Appends to the area: the new section's index is the number of sections already there.
  RDSection& addSection(RDArea& area, int32_t height = 220) {
    RDSection& added = definition().InsertSection(
        area.GetAreaPair()->CreateSection(area.GetIdentifier().header, area.GetSections().GetSize()));
    added.SetHeight(height);
    return added;
  }
  PlainObject& addObject(RDSection& to, Rect rect, ObjectTrait traits = {}) {
    return static_cast<PlainObject&>(
        InsertObject(definition(), std::make_unique<PlainObject>(to, traits), to, rect));
  }
  // The baseline is measured from the top of the text: at y 100 with baseline 80 it fits a
  // guideline at 180.
  PlainObject& addText(RDSection& to, Rect rect, int32_t baseline) {
    PlainObject& text = addObject(to, rect, ObjectTrait::Text);
    text.baseline = baseline;
    return text;
  }
  // The box belongs to the section it starts in, even when it ends in another.
  RDDrawingObject& addBox(RDSection& from, Point start, RDSection& to, Point end) {
    auto box = std::make_unique<RDBoxObject>(DrawingSpan{&from, start, &to, end}, DrawingPen{}, kNoColour);
    return static_cast<RDDrawingObject&>(from.AddObject(std::move(box)));
  }
};

// In index order, which need not be the order down the section; sort them before comparing
// neighbours.
inline std::vector<int32_t> guidelinePositions(const RDSection& section) {
  std::vector<int32_t> positions;
  for (int32_t i = 0; i < section.GetGuidelineCount(); ++i)
    positions.push_back(section.GetGuideline(i)->GetPosition());
  return positions;
}

}  // namespace vr
