// Every kind of edit, as the surface shows it: after the edit, and when it is undone and redone.
#include "examples/designer/surface/shown_design.h"
#include "support/edits/edits.h"
#include "support/handles.h"

namespace {

class ShownEdits {
 public:
  explicit ShownEdits(EditedKind kind)
      : report_(kind), design_(handleOf<client::Report>(report_.document())) {
    report_.onChange = [this](int32_t code, QMChangeData* notice) {  // The test's document has no views.
      report_.document().RDReportDocument::UpdateAllViews(nullptr, code, notice);
    };
    design_.surface.setZoom(50);  // Most of the report can be seen.
    now_ = design_.freshPicture();
  }

  // The first of several random ones that the report takes, and that can be seen.
  void tryOut(const EditRow& row) {
    for (uint32_t seed = 1, taken = 0; seed <= 10 && taken < 2; ++seed) {
      Choices choices(seed);
      std::unique_ptr<QMCommand> command = row.make(report_, choices);
      if (!command || report_.document().SubmitCommand(std::move(command))) continue;
      ++taken;
      const Bitmap before = now_;
      now_ = design_.picture();
      expect(row, "done", design_.freshPicture());
      const bool isSeen = !areEqual(before, now_);
      if (design_.undoSteps()) undoAndRedo(row, before);
      if (isSeen) return;
    }
  }

 private:
  void undoAndRedo(const EditRow& row, const Bitmap& before) {
    const Bitmap after = now_;
    design_.surface.design().performUndo();
    now_ = design_.picture();
    expect(row, "undone", before);
    design_.surface.design().performRedo();
    now_ = design_.picture();
    expect(row, "redone", after);
  }
  void expect(const EditRow& row, const std::string& state, const Bitmap& expected) const {
    if (areEqual(now_, expected)) return;
    const std::string name = std::string(row.name) + ", " + state;
    writeLook(now_, "surface " + name);
    writeLook(expected, "surface " + name + ", expected");
    FAIL_CHECK("another picture: " << name);
  }

  EditedReport report_;
  ShownDesign design_;
  Bitmap now_{1, 1};
};

}  // namespace

TEST_CASE("Each kind of edit is shown at once, and undone and redone with the pictures from before") {
  ShownEdits shown(EditedKind::Full);
  for (const EditRow& row : allEdits()) shown.tryOut(row);
}
