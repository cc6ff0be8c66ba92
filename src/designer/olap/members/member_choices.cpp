/*
 * Turns chosen members into the texts that lists show, and lets the user change what a choice
 * takes in. A single table ties menu command, member code and text together, so the menu and the
 * lists agree. A time series carries its end within its name: SeriesName takes the name apart,
 * RunToLatest or a dialog sets the end, and Join puts it together again. ChooseSeriesEnd writes to
 * the caller's choice only after OK.
 */
#include "designer/olap/members/member_choices.h"

#include <algorithm>

#include "dialogs/olap-members.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/controls.h"
#include "platform/window/menu.h"
#include "report/fields/database_field.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kRelationMenu = 16432;

struct MemberRelation {
  // The command of the menu above, and the code that an OlapMember gets by it.
  uint16_t command, code;
  uint32_t text;  // 0: only the member's name
};
// Command 45305, for example, gives olapCode::Children and the text childrenOf. A code without a
// row here is shown by its name alone.
constexpr MemberRelation kRelations[] = {
    {45304, olapCode::Member, 0},
    {45305, olapCode::Children, textId::childrenOf},
    {45306, olapCode::MemberAndChildren, textId::memberAndChildrenOf},
    {45307, olapCode::Descendants, textId::descendantsOf},
    {45308, olapCode::MemberAndDescendants, textId::memberAndDescendantsOf},
};

// The parts of "Y-T-D(March)". A series without a member has no second one.
struct SeriesName {
  // In "Y-T-D(March)" the bracket is at 5 and the size is 12, so the series is the first 5
  // characters and the end is the 12 - 5 - 2 = 5 characters from position 6. A name that begins
  // with a bracket, or does not close with one, is taken as a series without an end.
  explicit SeriesName(const std::string& name) : series(name) {
    const size_t bracket = name.find('(');
    if (bracket == std::string::npos || bracket == 0 || !name.ends_with(')')) return;
    series = name.substr(0, bracket);
    end = name.substr(bracket + 1, name.size() - bracket - 2);
  }
  std::string Join() const { return series + '(' + end + ')'; }
  std::string series, end;
};

class VMemberArgumentDialog : public QMDialog {
 public:
  VMemberArgumentDialog(CWnd* parent, const std::string& series, const std::vector<std::string>& members,
                        std::string& end)
      : QMDialog(kTemplate, parent), series_(series), members_(members), end_(end) {}

 private:
  using enum memberArgumentDialog::Id;

  bool OnInitDialog() override {
    SetWindowText(resourceText(textId::selectMember) + " [" + series_ + ']');
    return QMDialog::OnInitDialog();
  }
  void DoDataExchange(CDataExchange& x) override {
    auto& list = control<CComboBox>(kMembers);
    if (x.save) {
      // The row is used as an index, so the box must keep the members in the order in which they
      // were added. Without a selected row the end stays as it was.
      if (const int row = list.GetCurSel(); row >= 0) end_ = members_[size_t(row)];
      return;
    }
    for (const std::string& member : members_) list.AddString(member);
    // The exact search comes first, because the search by beginning could stop at "Qtr10" when
    // "Qtr1" is meant. If neither finds anything, the first row is selected.
    int row = list.FindStringExact(-1, end_);
    if (row < 0) row = list.FindString(-1, end_);
    list.SetCurSel(std::max(row, 0));
  }
  // Without members there is nothing to confirm, and the user can only cancel.
  void UpdateControls() override { enable(IDOK, !members_.empty()); }

  // These refer to objects of the caller, which must live until DoModal returns.
  const std::string& series_;
  const std::vector<std::string>& members_;
  std::string& end_;
};

}  // namespace

std::string TextOfChoice(const OlapMember& member) {
  const auto relation = std::ranges::find(kRelations, member.code, &MemberRelation::code);
  if (relation == std::end(kRelations) || !relation->text) return member.name;
  // If the text cannot be formatted, the plain name is shown.
  return QMFormatMessage(relation->text, member.name).value_or(member.name);
}

// ---- Rows

OLAPMemberItem::OLAPMemberItem(RDOLAPDatabaseFieldDefinition& dimension, OlapMember chosen, std::string table)
    : VReportFieldListItem(chosen.name, &dimension, Place::Cube),
      member(std::move(chosen)),
      aliasTable(std::move(table)) {}

std::unique_ptr<VFieldListItem> OLAPMemberItem::Clone() const {
  return std::make_unique<OLAPMemberItem>(*this);
}

RDOLAPDatabaseFieldDefinition* OLAPMemberItem::GetDimension() {
  // The constructor takes no other kind of field, so the cast holds; null stays null.
  return static_cast<RDOLAPDatabaseFieldDefinition*>(GetField());
}

// ---- Relations

void ShowRelationMenu(Point onScreen, CWnd& owner) {
  CMenu menu;
  if (menu.LoadMenu(kRelationMenu)) menu.TrackPopupMenu(onScreen, owner);
}

// Gives nullopt for a command that is not in the table, so a caller can tell the relations from
// other commands.
std::optional<uint16_t> RelationOfCommand(uint16_t command) {
  const auto relation = std::ranges::find(kRelations, command, &MemberRelation::command);
  return relation == std::end(kRelations) ? std::nullopt : std::optional(relation->code);
}

// ---- Time series

OlapMember RunToLatest(OlapMember series) {
  SeriesName name(series.name);
  // Any end that the name had is replaced: "Y-T-D(March)" becomes "Y-T-D(Latest)" as well.
  name.end = resourceText(textId::latestMember);
  series.name = name.Join();
  return series;
}

bool ChooseSeriesEnd(CWnd* parent, const CubeMembers& cube, const RDOLAPDatabaseFieldDefinition& time,
                     bool offersLatest, OlapMember& series) {
  CubeMembers::Names levels, members;
  ErrorCode failure = cube.GetLevelNames(time, levels);
  // Levels count from the leaves, so the first one holds the leaves. A dimension without levels is
  // no failure; the list of members is then empty.
  if (!failure && !levels.empty()) failure = cube.GetMembersOfLevel(time, levels.front(), members);
  if (failure) {
    QMReportError(failure, parent);
    return false;
  }
  SeriesName name(series.name);
  if (!RunMemberArgumentDialog(parent, name.series, members, offersLatest, name.end)) return false;
  series.name = name.Join();
  return true;
}

bool RunMemberArgumentDialog(CWnd* parent, const std::string& series, const std::vector<std::string>& members,
                             bool offersLatest, std::string& end) {
  // A copy, since the latest member goes in front of the others. There it is row 0, which is
  // selected when the former end is not found.
  std::vector<std::string> offered = members;
  if (offersLatest) offered.insert(offered.begin(), resourceText(textId::latestMember));
  return VMemberArgumentDialog(parent, series, offered, end).DoModal() == IDOK;
}

}  // namespace vr
