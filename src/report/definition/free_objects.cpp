/*
 * Notes, before the rows of a report move, under which text each free object stands and at what
 * gap, so that follow() can push the object down afterwards until that gap is there again.
 */
#include "report/definition/free_objects.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// The lowest of those that stand above it.
const RDReportObject* textAbove(const RDSection& section, const RDReportObject& object) {
  const Rect rect = object.GetContentRect();
  const RDReportObject* lowest = nullptr;
  for (auto& other : section.GetObjects()) {
    const Rect text = other->GetContentRect();
    // Touching sides do not count as overlap: below a text from 0 to 100, an object that begins at
    // 100 has no text above it.
    if (isOnRow(*other) && text.bottom <= rect.top && text.left < rect.right && text.right > rect.left &&
        (!lowest || text.bottom > lowest->GetContentRect().bottom))
      lowest = other.get();
  }
  return lowest;
}

}  // namespace

bool isOnRow(const RDReportObject& object) {
  return object.FindGuidelineConnection();
}

FreeObjects::FreeObjects(const RDReportDefinition& report) {
  for (RDSection* section : report.GetSections())
    for (auto& object : section->GetObjects()) {
      if (isOnRow(*object) || object->IsDrawingObject()) continue;
      if (const RDReportObject* text = textAbove(*section, *object))
        pairs_.push_back({section, text, object.get(), object->GetPosition().y - text->GetFullRect().bottom});
    }
}

void FreeObjects::follow() {
  for (const Pair& pair : pairs_) {
    const auto& objects = pair.section->GetObjects();
    // The noted address is only compared until the text is found in its section, because a deleted
    // text must not be read.
    if (std::ranges::none_of(objects, [&](auto& object) { return object.get() == pair.text; })) continue;
    // With a gap of 40, a text whose bottom went from 200 to 260 moves its object from 240 to 300.
    const int32_t top = pair.text->GetFullRect().bottom + pair.gap;
    if (top <= pair.below->GetPosition().y) continue;
    pair.below->SetTop(top);
    SetSectionHeight(*pair.section->GetReportDefinition(), *pair.section, pair.section->GetHeight());
  }
}

}  // namespace vr
