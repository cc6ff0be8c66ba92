// Tests of section commands look at details of several sections.
#pragma once
#include "report/bands/areas.h"
#include "report/bands/rulers.h"
#include "report/commands/objects/commands_report.h"
#include "report/commands/sections/section_order.h"

namespace vr {

// The sections are "A", "B" and so on, and each is 1000 twips high.
struct SectionsReport : CommandsReport {
  explicit SectionsReport(int32_t count) {
    while (area().GetSections().GetSize() < count)
      must(submit<InsertSectionCommand>(area(), area().GetSections().GetSize()));
    for (int32_t i = 0; i < count; ++i) {
      section(i).SetHeight(1000);
      section(i).SetName(std::string(1, char('A' + i)));
    }
    document().ClearHistory();
  }

  RDArea& area() const { return definition().GetDetailArea()->GetHeaderArea(); }
  RDSection& section(int32_t i) const { return *area().GetSections()[i]; }
  std::string order() const {
    std::string names;
    for (auto& section : area().GetSections()) names += section->GetName();
    return names;
  }
  // All objects of the section that have an edge there hang on it.
  static RDGuideline& hang(RDSection& section, int32_t position) {
    RDGuideline& guideline = section.AddGuideline(position, false);
    for (auto& object : section.GetObjects()) object->AttachToGuidelines(guideline);
    return guideline;
  }
  template <class T = RDBoxObject>
  RDDrawingObject& draw(int32_t from, Point start, int32_t to, Point end) {
    auto object = [&] {
      const DrawingSpan span{&section(from), start, &section(to), end};
      if constexpr (std::is_same_v<T, RDBoxObject>)
        return std::make_unique<T>(span, DrawingPen{}, kNoColour);
      else
        return std::make_unique<T>(span, DrawingPen{});
    }();
    auto& drawing = static_cast<RDDrawingObject&>(section(from).AddObject(std::move(object)));
    drawing.RecomputeSpan(&section(from), start);
    return drawing;
  }
  // Where it ends, such as "B 1000".
  static std::string end(const RDDrawingObject& drawing) {
    return drawing.GetEndSection()->GetName() + " " + std::to_string(drawing.endPoint.y);
  }
};

}  // namespace vr
