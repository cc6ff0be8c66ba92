// A new report over tables of a SQLite file, and its link diagram in an open dialog.
//
//   LinkedReport report("CREATE TABLE orders(id int, customer int); ...", "orders customers");
//   DialogScript(kLinkingExpert).step("link", [](CDialog& d) {
//     DiagramUser(d).dragField("orders.customer", "customers.id"); ...
#pragma once
#include "designer/linking/diagram.h"
#include "designer/linking/diagram/link_diagram.h"
#include "designer/linking/linking_expert.h"
#include "dialogs/link-tables.h"
#include "platform/window/script_steps.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/sqlite_rows.h"
#include "support/stage.h"

namespace vr {

// The order of the members counts. The database file lies in the folder and the tables belong to
// the document's definition, so each is built after what it needs and destroyed before it.
struct LinkedReport {
  TestFolder folder;
  SqliteDatabase database{folder / "shop.db"};
  Kept<RDReportDocument> document{RDReportDocTemplate::GetInstance().CreateNewDocument()};
  LinkedTables tables;

  // The comma expression makes the new document ready before its database definition is handed to
  // the tables. The statements run before the names are added, since those name tables in the
  // file. With two empty strings the report has no tables.
  LinkedReport(const std::string& statements, const std::string& names)
      : tables((document->OnNewDocument(), definition().GetDatabaseDefinition())) {
    GetDatabaseOptions().AutoSmartLinkWhenEnterGL = false;
    database.execute(statements);
    std::istringstream words(names);
    for (std::string name; words >> name;) tables.addServerTable(name, sqliteLogOn(folder / "shop.db"));
  }
  // Tests that use this report get the check of their scripts here, even when they make none
  // themselves.
  ~LinkedReport() { CHECK(DialogScript::failures() == ""); }

  RDReportDefinition& definition() const { return *document->GetReportDefinition(); }
  // This is the report's live list; copy it to compare with a later state.
  const DBLinkList& links() const { return tables.database.Connection().links; }
  // Just the first column of each row is kept, so a query for several values joins them with '|'
  // in SQL.
  std::vector<std::string> select(const std::string& query) {
    std::vector<std::string> rows;
    for (const auto& row : database.query(query)) rows.push_back(row.at(0));
    return rows;
  }
};

// What the user's mouse does in the diagram.
class DiagramUser {
 public:
  // The dialog's window must exist by now, and must outlive this object, which keeps a reference
  // to its diagram.
  explicit DiagramUser(const CWnd& dialog) : diagram_(find(dialog)) {}
  VLinkDiagramWnd& diagram() const { return diagram_; }

  VLinkTableBox& box(std::string_view name) const {
    LinkBox* table = diagram_.GetLinks().FindBoxByName(name);
    REQUIRE(table);
    VLinkTableBox* window = diagram_.FindWindow(table);
    REQUIRE(window);
    return *window;
  }
  // The text is split at its first dot. The place is 10 pixels into the list and halfway down the
  // field's row; a field that the box doesn't have throws at row.value().
  MousePlace at(std::string_view field) const {  // "table.field"
    const size_t dot = field.find('.');
    VLinkTableBox& table = box(field.substr(0, dot));
    auto& list = dynamic_cast<CListBox&>(*table.GetDlgItem(linkTableBox::kFields));
    const auto row = table.GetLinkBox().FindRowByName(field.substr(dot + 1));
    return {&list, {10, middleOf(list.GetItemRect(row.value())).y}};
  }
  static Point onScreen(const MousePlace& place) { return place.window->ClientToScreen(place.at); }
  // The second place is 6 pixels on in the same list, so that the press has become a drag before
  // the mouse reaches the other box.
  void dragField(std::string_view from, std::string_view to) const {
    const MousePlace start = at(from);
    dragMouse({start, {start.window, start.at + Point{6, 2}}, at(to)});
  }
  // The number is the link's position in the diagram's list. Of a link with several pairs the
  // first pair's line is taken, 5 pixels right of its start.
  Point lineStart(size_t link) const {  // in the diagram, on the line's first piece
    const BoxLink& wanted = diagram_.GetLinks().GetLinks().at(link);
    return diagram_.GetLinks().GetLine(wanted, wanted.pairs.front()).start.at + Point{5, 0};
  }
  void clickLine(size_t link) const { dragMouse(diagram_, {lineStart(link)}); }
  // The selection is cleared first, so true means that this click hit the line.
  bool selectsByClick(size_t link) const {
    diagram_.ClearSelection();
    clickLine(link);
    return diagram_.HasSelection();
  }
  // The message carries y in the high word and x in the low one, so neither may be negative.
  void rightClickLine(size_t link) const {
    const Point at = lineStart(link);
    diagram_.SendMessage(WM_RBUTTONDOWN, MK_RBUTTON, at.y << 16 | at.x);
    PumpMessages();  // What was chosen is posted.
  }
  // The ends and rows come from the link that was found, and its first pair is selected, not the
  // others.
  void selectLine(std::string_view from, std::string_view to) const {
    const LinkBox &first = box(from).GetLinkBox(), &second = box(to).GetLinkBox();
    const BoxLink* link = diagram_.GetLinks().FindLink(first, second);
    REQUIRE(link);
    diagram_.SelectPair({link->from, link->pairs.front().fromRow, link->to, link->pairs.front().toRow});
  }
  // Keys go to the window with the focus, so the diagram takes it first. The script runs at once
  // on the dialog that is already open, instead of being queued for one to come.
  void type(const std::string& key) const {
    diagram_.SetFocus();
    DialogScript(0).keys('{' + key + '}').run(dynamic_cast<CDialog&>(*diagram_.GetParent()));
  }
  // The words follow the rows of the list: "0 # -" is a field with marker 0, one with several and
  // one with none.
  std::string markers(std::string_view table) const {  // An index number for each field, or "#" for several.
    std::string text;
    const auto& list = dynamic_cast<DragManagerListBox&>(*box(table).GetDlgItem(linkTableBox::kFields));
    for (int row = 0; row < list.GetCount(); ++row) {
      const uint16_t marker = list.GetMarker(row);
      addWord(text, marker == list.kNoMarker         ? "-"
                    : marker == list.kSeveralMarkers ? "#"
                                                     : std::to_string(marker));
    }
    return text;
  }
  std::string links() const { return linksText(diagram_.GetLinks()); }
  // The prompt is not a child of the diagram itself but of a window in it, hence the two levels.
  // One that exists but is hidden doesn't count.
  bool isPrompted() const {  // to choose tables
    for (const CWnd* ground : diagram_.children())
      for (const CWnd* child : ground->children())
        if (const auto* dialog = dynamic_cast<const CDialog*>(child);
            dialog && dialog->templateId() == linkTablesPrompt::kTemplate)
          return dialog->IsWindowVisible();
    return false;
  }
  std::string boxes() const {
    std::string names;
    for (const auto& one : diagram_.GetLinks().GetBoxes()) addWord(names, one->GetName());
    return names;
  }
  // The title is gripped at 20, 5, and `by` is the distance from there in pixels.
  void dragTitle(std::string_view table, Point by) const {
    CWnd& title = *box(table).GetDlgItem(linkTableBox::kTitle);
    dragMouse({{&title, {20, 5}}, {&title, Point{20, 5} + by}});
  }

 private:
  // Just the direct children are searched. The result is a reference, so a dialog without a
  // diagram throws.
  static VLinkDiagramWnd& find(const CWnd& dialog) {
    for (CWnd* child : dialog.children())
      if (auto* diagram = dynamic_cast<VLinkDiagramWnd*>(child)) return *diagram;
    throw std::runtime_error("the dialog has no diagram");
  }
  VLinkDiagramWnd& diagram_;
};

// A step of a script in the dialog that has the diagram.
inline std::function<bool(CDialog&)> inDiagram(std::function<bool(const DiagramUser&)> work) {
  // Scripts are written before their dialog opens, so the DiagramUser is made when the step runs.
  return [work = std::move(work)](CDialog& dialog) {
    return work(DiagramUser(dialog));
  };
}

// A report without a driver: "b" has an index for each of its two first fields, and one for both.
struct IndexedReport : LinkedReport {
  // The base gets no statements and no names, so its own tables are the three added here. The link
  // comes last, as it needs both its tables; it is links()[0] for the tests.
  IndexedReport() : LinkedReport("", "") {
    add("a", {{0}, {1}});
    add("b", {{0}, {1}, {0, 1}}).generatedIndexCount = 3;
    add("c", {{0}});
    tables.link({"a.x", "b.x"});
  }
  // Fields x and y are numbers 0 and 1, which is what the key lists count by; the memo is number
  // 2. No file is written for the location. The reference returned is to the table in the
  // connection, so a caller can still change it.
  DBTableRecord& add(std::string name, const std::vector<std::vector<uint16_t>>& indexes) const {
    DBTableRecord table;
    table.name = std::move(name);
    table.location = table.name + ".dbf";
    for (const char* field : {"x", "y"})
      table.fields.push_back({.name = field, .type = FieldType::Int32s, .length = 4});
    table.fields.push_back({.name = "notes", .type = FieldType::PersistentMemo});
    for (const auto& keys : indexes) table.indexes.push_back({.keyFields = keys});
    return tables.database.Connection().Append(std::move(table));
  }
};

}  // namespace vr
