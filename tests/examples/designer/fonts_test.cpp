// New columns in any fonts and regions. VR_SEEDS=FIRST-LAST tries other ones.
#include <random>

#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/viewer/page_source.h"
#include "designer_user.h"
#include "framework/options/options_store.h"
#include "report/formats/default_formats.h"
#include "support/orders_database.h"
#include "support/region.h"
#include "support/seeds.h"
#include "support/stage.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Grouping, decimal signs and date order differ between these regions, so the same value may need
// more or less room from one seed to the next.
constexpr const char* kRegions[] = {"en_US", "de_DE", "sv_SE", "ja_JP", "hi_IN", "fr_CH"};
constexpr const char* kFaces[] = {"Arial", "Courier New", "Times New Roman"};

// The user's fonts for new objects, which come back at the end.
class OwnFonts {
 public:
  OwnFonts() {
    for (NewObjectFont& font : before_) font = slot(font);
  }
  ~OwnFonts() {
    for (NewObjectFont& font : before_) slot(font) = font;
    RDDefaultFieldFormats::ReleaseInstance();
  }
  // The argument has to be an element of before_ itself: its distance from before_.data() is the
  // number of the slot. The address of a copy would give a meaningless number.
  NewObjectFont& slot(const NewObjectFont& kept) {
    return *GetNewObjectOptions().GetFontSlot(int(&kept - before_.data()));
  }
  const auto& all() const { return before_; }

 private:
  std::array<NewObjectFont, NewObjectOptions::kFonts> before_;
};

// Two fields that are dragged into the details, and a grand total of each.
void addColumns(DesignWindow& window, const std::vector<const char*>& fields) {
  constexpr int kApart = 380;  // pixels
  Surface& surface = *window.surface();
  for (int left = 0; const char* field : fields) {
    steps().expand(DesignWindow::kFields, "orders").click(DesignWindow::kFields, field).run(window);
    const Rect details = surface.find("Details").value();
    // The data come from the field that the click has just selected, so the click has to run
    // first.
    const auto data = window.item<FieldTree>(DesignWindow::kFields)->selectedData();
    dropOn(surface, data, DropCopy, {surface.origin().x + left, (details.top + details.bottom) / 2});
    left += kApart;
  }
  // The answer to the dialog is queued before the menu opens it, because the modal dialog keeps
  // the command from returning until somebody closes it.
  for (const client::Object& column : window.report().Sections()["D"].ReportObjects()) {
    surface.selection.set({column.as<client::ReportObject>()});
    DialogScript(uint16_t(textId::insertGrandTotalCaption)).press(IDOK).queue();
    chooseInMenu("Insert|Grand Total...")(window);
  }
}

// The texts that have less room than they need.
std::string cutTextsOn(const PageContent& page) {
  // The cut texts are joined rather than counted, so that a failed check prints them. "Quan…" and
  // "12" on a page give "Quan… ".
  std::string cut;
  for (const PageSection& section : page.sections)
    for (const PageObject& object : section.objects)
      for (const PageLine& line : object.lines)
        for (const PageText& text : line.texts)
          if (text.text.find("…") != std::string::npos || text.text.starts_with("##")) cut += text.text + " ";
  return cut;
}

}  // namespace

TEST_CASE("New columns, their headings and their totals are whole in any font") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 20);
  OwnFonts fonts;
  forEachSeed(seedsUpTo(9), [&](uint32_t seed) {
    // Region, fonts and fields are drawn from this one generator in a fixed order, so a seed
    // repeats its case. Another draw in between would change what the later ones give.
    std::minstd_rand random(seed * 7919);
    const auto oneOf = [&](const auto& list) {
      return list[random() % std::size(list)];
    };
    const UserRegion region(oneOf(kRegions));
    // Default formats are shared, so those of the region before have to go once the new region is
    // set.
    RDDefaultFieldFormats::ReleaseInstance();
    // The sizes run from 120 to 420 twips in steps of 20, which is 6 to 21 points. A draw of 5
    // gives 220 twips, or 11 points.
    for (const NewObjectFont& font : fonts.all())
      fonts.slot(font) = {.Face = oneOf(kFaces), .TwipSize = int32_t(120 + 20 * (random() % 16))};
    std::vector<const char*> fields{"id", "day", "product", "quantity", "price"};
    std::ranges::shuffle(fields, random);
    // After the shuffle the first two names are a random pair without repetition.
    fields.resize(2);
    DesignWindow window;
    sit(window, steps()
                    .step("columns", doing([&] {
                            window.report().Database().Tables().Add("Orders", {}, {}, {}, "XQSODBC.DLL",
                                                                    folder / "orders.db");
                            window.SendMessage(WM_KICKIDLE);
                            addColumns(window, fields);
                            // The last page is taken because grand totals are printed at the end
                            // of a report.
                            client::PageSource pages(window.report().get());
                            CHECK(cutTextsOn(pages.GetPage({}, pages.GetLastPageNumber({}))) == "");
                          }))
                    .step("leave", leave()));
  });
}
