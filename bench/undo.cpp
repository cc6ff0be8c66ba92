// Commands with their history, against the same changes made directly on the model.
#include <malloc.h>

#include "compare.h"
#include "report/commands/objects/move_resize.h"
#include "report/objects/design.h"

using namespace vr;

namespace {

constexpr int32_t kObjects = 5'000, kEdits = 100'000;
constexpr size_t kMostHistoryPerMove = 1024;  // bytes

// Moves and new sizes take turns.
Rect edited(const RDReportObject& object, int32_t edit) {
  const Rect rect = object.GetContentRect();
  return edit % 2 ? rect.moved({edit % 7 - 3, edit % 5 - 2})
                  : Rect{rect.left, rect.top, rect.right + edit % 11 - 5, rect.bottom};
}

}  // namespace

int main() {
  keepFreedMemory();
  Design report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  std::vector<RDReportObject*> objects;
  for (int32_t i = 0; i < kObjects; ++i) {
    RDSection& section =
        *report.definition().GetSections()[size_t(i) % report.definition().GetSections().size()];
    section.SetHeight(20'000);
    auto object = std::make_unique<RDFieldObject>(&section, &amount, report.font());
    object->SetRect(Rect{0, 0, 800, 200}.moved({i % 100 * 90 + 100, i / 100 * 300 + 100}));
    objects.push_back(&section.AddObject(std::move(object)));
  }
  RDReportDefinition& definition = report.definition();
  RDReportDocument& document = report.document();
  const auto objectOf = [&](int32_t edit) -> RDReportObject& {
    return *objects[size_t(edit) * 7919 % kObjects];
  };
  const auto heap = [] {
    return size_t(mallinfo2().uordblks);
  };

  size_t history = 0;
  compare(
      "undo", "direct changes",
      [&] {
        const size_t before = heap();
        for (int32_t i = 0; i < kEdits; ++i)
          vr::must(document.SubmitCommand(std::make_unique<MoveResizeCommand>(
              document, objectOf(i), MoveResizeRequest{.rect = edited(objectOf(i), i)})));
        history = heap() - before;
        for (int32_t i = 0; i < kEdits; ++i) vr::must(document.Undo());
        for (int32_t i = 0; i < kEdits; ++i) vr::must(document.Redo());
        document.ClearHistory();
      },
      [&] {
        for (int32_t i = 0; i < 3 * kEdits; ++i)
          vr::must(definition.MoveObject(objectOf(i), edited(objectOf(i), i)));
      });
  printf("history of a move: %zu bytes\n", history / kEdits);
  must(history / kEdits <= kMostHistoryPerMove);
}
