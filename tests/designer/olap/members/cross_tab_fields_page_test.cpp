// The page "Fields" of an expert that makes a cross-tab of a cube.
#include "designer/experts/expert_pages.h"
#include "designer/fields/tree_ids.h"
#include "dialogs/report-fields.h"
#include "olap/outline/star_report.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("What is chosen of a dimension becomes the generations of a cross-tab") {
  using enum expertFieldsPage::Id;
  constexpr uint16_t kTree = kFieldTreeId;
  // A generation is listed where it first turns up: Germany of generation 2 gives 2 and then the 1
  // above it, its children give 3 before both, but Region chosen ahead of Germany puts 1 first.
  const struct {
    std::vector<OlapMember> members;
    const char* generations;
  } cases[] = {
      {{{"Germany", olapCode::Member, 2}}, "Region2 Region1"},
      {{{"Germany", olapCode::Children, 2}}, "Region3 Region2 Region1"},
      {{{"Gen3,Region", olapCode::Generation, 3}}, "Region3 Region2 Region1"},
      {{{"Region", olapCode::Member, 1}, {"Germany", olapCode::Member, 2}}, "Region1 Region2"},
  };
  const Star star;
  for (const auto& [members, generations] : cases) {
    StarReport report(star);
    ReportExpertInfo settings(&report.document());
    settings.expertKind = ExpertKind::CrossTab;
    settings.olapSource = true;
    Stage stage("edit 5 400x230");
    stage.open();
    // Each call makes a new page over the same settings, so a choice reaches the second page only
    // through what UpdateData(true) wrote there and through the report's column.
    const auto play = [&](const DialogScript& script) {
      VWizardPageDialog* page = makeExpertFieldsPage(&stage, settings);
      REQUIRE(page->CreateChild(&stage));
      page->ShowWindow();
      script.run(*page);
      CHECK(page->UpdateData(true));
      page->DestroyWindow();
      CHECK(DialogScript::failures() == "");
    };
    const auto chosen = [&] {
      std::string all;
      for (const FieldReference& field : settings.crossTabFields) {
        const auto& column = dynamic_cast<const RDOLAPCrossTabFieldDefinition&>(*field);
        // The last character of the name is the generation's digit, so generation 3 of Region
        // reads Region3; this holds up to generation 9.
        addWord(all, column.GetNameWithoutGeneration() + column.GetName().back());
      }
      return all;
    };
    play(DialogScript(kTemplate)
             .expect([&](CDialog& page) { return page.item<CComboBox>(kView)->GetCount() == 4; })
             .select(kTree, "Region")
             .press(kAdd));
    CHECK(chosen() == "Region1");
    // The members are changed without the page. The second page is only opened and saved, shows
    // one row for the dimension however many generations it has, and must work the generations out
    // anew.
    report.column("Region").SetMemberLists(members);
    play(DialogScript(kTemplate)
             .step("one row", [&](CDialog& page) { return page.item<CListBox>(kChosen)->GetCount() == 1; })
             .step("look", looksRight("fields-page-cross-tab")));
    CHECK(chosen() == generations);
    // An alias table is kept for each generation, not one for the single row of the dimension.
    CHECK(settings.aliasTables.size() == settings.crossTabFields.size());
  }
}
