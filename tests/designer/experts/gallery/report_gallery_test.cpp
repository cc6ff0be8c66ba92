/*
 * Runs the report gallery dialog under scripts that are queued before DoModal, and checks which
 * expert it answers. Most cases go through choose, which adds the press of OK, lets the dialog run
 * to its end and returns GetResult. The script works inside the modal loop, so its failures are
 * gathered and have to be asked for afterwards. One test puts a cube library that fails in place
 * of a working one, through the class registration.
 */
#include "designer/experts/gallery/report_gallery.h"

#include "dialogs/report-gallery.h"
#include "olap/cubes/database_manager.h"
#include "platform/com/class_factory.h"
#include "platform/window/list_view.h"
#include "platform/window/script.h"
#include "plugins/olap/x2molap/served.h"
#include "support/dialog_look.h"

namespace vr {
namespace {

// GetNextItem gives -1 without a selection, which counts as the empty text. A mismatch is reported
// by CHECK, so the step itself answers true and the script goes on.
auto isSelected(std::string expected) {  // nothing: no expert is
  return [expected](CDialog& dialog) {
    auto& list = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(reportGallery::kExperts));
    const int row = list.GetNextItem(-1, LVNI_SELECTED);
    CHECK((row < 0 ? "" : list.GetItemText(row)) == expected);
    return true;
  };
}

// The steps are copied before OK is added, so a caller can use one script as the base of several
// runs.
ExpertKind choose(const DialogScript& steps) {
  DialogScript(steps).press(IDOK).queue();
  VReportGalleryDialog gallery(nullptr);
  CHECK(gallery.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  return gallery.GetResult();
}

}  // namespace

TEST_CASE("The gallery answers how the new report begins") {
  using enum reportGallery::Id;
  const DialogScript gallery(kTemplate);
  const auto with = [&](const char* expert) {
    return DialogScript(gallery).select(kExperts, expert);
  };
  CHECK(choose(gallery) == ExpertKind::Standard);
  CHECK(choose(with("Form Letter")) == ExpertKind::FormLetter);
  CHECK(choose(with("Form")) == ExpertKind::Form);
  CHECK(choose(with("Cross-Tab")) == ExpertKind::CrossTab);
  CHECK(choose(with("Subreport")) == ExpertKind::ContainSubreport);
  CHECK(choose(with("Mail Label")) == ExpertKind::MailingLabels);
  CHECK(choose(with("Drill Down")) == ExpertKind::DrillDown);
  CHECK(choose(with("OLAP Grid")) == ExpertKind::Olap);
  // The expert is selected first and the button checked after it: the button decides the answer,
  // not the row.
  CHECK(choose(with("Form").check(kBlank)) == VReportGalleryDialog::kBlankReport);
  CHECK(choose(with("Form").check(kExisting)) == VReportGalleryDialog::kExistingReport);
}

// It can be made, but opens no cubes.
struct BrokenCubeLibrary : molap::Served<IOlapDatabaseManager> {
  HRESULT GetDatabaseTypes(IOlapDatabaseTypes**) override { return E_FAIL; }
};

TEST_CASE("Grids of cubes are offered only where a library opens cubes") {
  static constexpr ClassEntry kClasses[] = {creatable<BrokenCubeLibrary>("Broken", kOlapManagerClass)};
  OLAPDatabaseManager::ReleaseInterfaces();
  registerClasses(kClasses);
  choose(DialogScript(reportGallery::kTemplate).expect([](CDialog& dialog) {
    const auto& list = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(reportGallery::kExperts));
    // Only the last row is looked at, so the test relies on the OLAP row standing behind "Drill
    // Down" when it is offered.
    return list.GetItemText(list.GetItemCount() - 1) == "Drill Down";
  }));
  // The registration outlasts the dialog, so it has to be taken back before other tests run.
  revokeClasses(kClasses);
}

TEST_CASE("An expert stays chosen") {
  using enum reportGallery::Id;
  DialogScript(kTemplate)
      .expect(isSelected("Standard"))
      .step("look", looksRight("reportGallery"))
      .select(kExperts, "Cross-Tab")
      .step("hint",
            [](CDialog& dialog) {
              CHECK(dialog.GetDlgItem(kHint)->GetWindowText() ==
                    "Guides the creation of a report that contains a summarized grid.");
              return true;
            })
      .check(kBlank)
      .expect(isSelected(""))
      .step("look", looksRight("reportGallery-blank"))
      .check(kByExpert)
      .expect(isSelected("Cross-Tab"))
      .step("click beside the rows",
            [](CDialog& dialog) {
              auto& list = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(kExperts));
              // Index -1 means all rows, and a state of 0 under this mask clears their selection.
              return list.SetItemState(-1, 0, LVIS_SELECTED);
            })
      .doubleClick(kExperts, "Drill Down")
      .queue();
  VReportGalleryDialog gallery(nullptr);
  CHECK(gallery.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  CHECK(gallery.GetResult() == ExpertKind::DrillDown);
}

}  // namespace vr
