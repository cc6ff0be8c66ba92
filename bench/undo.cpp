// Commands with their history, against the same changes made directly on the model.
#include <malloc.h>

#include "compare.h"
#include "report/bands/layout_edits.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/objects/move_resize.h"
#include "report/objects/design.h"

using namespace vr;

namespace {

constexpr int32_t kObjects = 5'000, kEdits = 100'000;
constexpr size_t kMostHistoryPerMove = 1024;  // bytes

// Moves, new sizes and new fonts take turns.
bool changesFont(int32_t edit) {
  return edit % 3 == 2;
}

// Remainder 1 moves the object by -3 to 3 across and -2 to 2 down; otherwise only the right edge
// shifts, by -5 to 5. Edit 1 moves by (-2, -1), edit 0 narrows by 5.
Rect editedRect(const RDReportObject& object, int32_t edit) {
  const Rect rect = object.GetContentRect();
  return edit % 3 == 1 ? rect.moved({edit % 7 - 3, edit % 5 - 2})
                       : Rect{rect.left, rect.top, rect.right + edit % 11 - 5, rect.bottom};
}

FontCharFormat editedFont(int32_t edit) {
  return {.mask = CFM_SIZE, .size = uint32_t(8 + edit % 5) * kTwipsPerPoint};
}

// The new rectangle is worked out from the present one, so a command must be made after the one
// before it was submitted, as the loop in main does.
std::unique_ptr<QMCommand> commandFor(RDReportDocument& document, const RDReportObject& object,
                                      int32_t edit) {
  if (changesFont(edit)) return std::make_unique<ChangeFontCommand>(document, object, editedFont(edit));
  return std::make_unique<MoveResizeCommand>(document, object,
                                             MoveResizeRequest{.rect = editedRect(object, edit)});
}

void changeDirectly(RDReportDefinition& report, RDReportObject& object, int32_t edit) {
  if (!changesFont(edit)) return vr::must(MoveObject(report, object, editedRect(object, edit)));
  LogicalFont* font = report.GetFontManager()->GetFontForCharFormat(editedFont(edit), *object.GetFont());
  // The cast holds because main makes no objects but RDFieldObject. The field takes the size that
  // the new font needs, while its top left corner stays.
  const Size size = static_cast<const RDFieldObject&>(object).SizeForFont(*font);
  vr::must(MoveObject(report, object, Rect{0, 0, size.cx, size.cy}.moved(object.GetPosition())));
  RDFontColour look = *object.GetFontColour();
  look.SetFont(font);
  vr::must(SetObjectProperty(report, object, look));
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
    // Rows of 100 objects, 300 apart. Object 4,999 has its top at 49 * 300 + 100 = 14,800 and ends
    // at 15,000, within the section's height.
    object->SetRect(Rect{0, 0, 800, 200}.moved({i % 100 * 90 + 100, i / 100 * 300 + 100}));
    objects.push_back(&section.AddObject(std::move(object)));
  }
  RDReportDefinition& definition = report.definition();
  RDReportDocument& document = report.document();
  const auto objectOf = [&](int32_t edit) -> RDReportObject& {
    // 7919 shares no factor with 5,000, so 5,000 edits in a row reach each object once, in
    // scattered order: 0, 2919, 838. The cast comes first because 299,999 * 7919 exceeds int32_t.
    return *objects[size_t(edit) * 7919 % kObjects];
  };
  const auto heap = [] {
    return size_t(mallinfo2().uordblks);
  };

  const size_t before = heap();
  for (int32_t i = 0; i < kObjects; ++i)
    vr::must(document.SubmitCommand(std::make_unique<MoveResizeCommand>(
        document, *objects[i], MoveResizeRequest{.rect = objects[i]->GetContentRect().moved({1, 1})})));
  // Rounds down: 5,124,999 bytes for 5,000 moves still count as 1,024 each, and pass the check at
  // the end.
  const size_t historyPerMove = (heap() - before) / kObjects;
  document.ClearHistory();

  compare(
      "undo", "direct changes",
      [&] {
        for (int32_t i = 0; i < kEdits; ++i)
          vr::must(document.SubmitCommand(commandFor(document, objectOf(i), i)));
        for (int32_t i = 0; i < kEdits; ++i) vr::must(document.Undo());
        for (int32_t i = 0; i < kEdits; ++i) vr::must(document.Redo());
        document.ClearHistory();
      },
      [&] {
        // Three times the edits, to match the submit, undo and redo of each command on the other
        // side.
        for (int32_t i = 0; i < 3 * kEdits; ++i) changeDirectly(definition, objectOf(i), i);
      });
  printf("history of a move: %zu bytes\n", historyPerMove);
  must(historyPerMove <= kMostHistoryPerMove);
}
