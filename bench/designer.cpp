// One move of an object in the designer, with its repaint: in a report of 2,000 objects, and as the peer in
// one of 20.
#include "client/Application.h"
#include "client/Areas.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "designer/surface/surface.h"
#include "platform/window/application.h"
#include "shop_orders.h"

using namespace vr;

namespace {

// The number of moves must be even: the last one brings the object back, and the next round starts
// from the same place.
constexpr int kMany = 2000, kFew = 20, kMoves = 20;
constexpr int kColumns = 5, kRows = 20;  // in a section
constexpr int32_t kWidth = 1800, kHeight = 300;

// Runs the work at once and reports success; the other requests of the surface do nothing.
struct Host : DesignHost {
  bool run(const std::function<void()>& work) override {
    work();
    return true;
  }
  void openSubreport(const client::SubreportObject&) override {}
  void showContextMenu(Point) override {}
};

class Design {
 public:
  explicit Design(int objects) {
    const client::Sections sections = report_.Areas()["D"].Sections();
    client::Section section = sections[1];
    for (int i = 0; i < objects; ++i) {
      // The cell in a section's grid of 100. Object 107 has place 7: column 2 and row 1, so x is
      // 3600 and y is 300. Every hundredth object but the first opens a new section, so 2,000
      // objects fill 20 sections and 20 stay in one.
      const int place = i % (kColumns * kRows);
      if (i && !place) section = sections.Add();
      const client::TextObject text = section.AddTextObject(
          "Text " + std::to_string(i), place % kColumns * kWidth, place / kColumns * kHeight);
      if (!moved_) moved_ = text.as<client::ReportObject>();
    }
    must(window_.Create(nullptr, {0, 0, 1000, 800}, 0));
    window_.ShowWindow();
    must(surface_.CreateEx(0, "", "", Surface::kStyle, window_.GetClientRect(), &window_, 1));
    // Gets the first painting done before any timing.
    settle();
  }

  void moveThereAndBack() {
    // Odd moves go to 400, 100 and even ones back to 0, 0, where the first object was placed.
    for (int i = 1; i <= kMoves; ++i) {
      const client::DReport design = surface_.design();
      design.startChangingReportObjects(vrMoveReportObject);
      design.moveOneReportObject(moved_, moved_.Parent(), i % 2 * 400, i % 2 * 100, {}, 0, 0);
      design.endChangingReportObjects();
      // Paints after each move; otherwise the repaints of several moves could merge into one.
      settle();
      must(moved_.Left() == i % 2 * 400);
    }
  }

 private:
  void settle() {
    PumpMessages();
    surface_.UpdateWindow();
  }

  // The surface is built from the host and the report, so both are declared before it and outlive
  // it.
  Host host_;
  const client::Report report_ = client::Application::create().NewReport();
  client::ReportObject moved_;
  CWnd window_;
  Surface surface_{host_, report_};
};

}  // namespace

int main() {
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  return measureInFolder("bench_designer", [](const TestFolder&) {
    // Both are built before the timing. A ratio near 1 means that the cost of a move doesn't grow
    // with the number of objects.
    Design many(kMany), few(kFew);
    compare(
        "designer", "20 objects", [&] { many.moveThereAndBack(); }, [&] { few.moveThereAndBack(); });
  });
}
