#include "designer/database/import/data_report_import.h"

#include "designer/database/environment/environment_tables.h"
#include "designer/database/environment/project_folder.h"
#include "designer/database/import/companion_file.h"
#include "designer/database/import/imported_controls.h"
#include "framework/base/path.h"
#include "framework/print/page_margins.h"
#include "platform/base/guid.h"
#include "report/bands/areas.h"
#include "report/bands/design_limits.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr GUID kDataReportClass{"78E93846-85FD-11D0-8487-00A0C90DC8A9"};
constexpr std::string_view kEndOfGroupNames = "_Grouping";

// The sections of a DataReport, by their codes.
enum SectionCode : int32_t { GroupHeader = 3, Detail = 4, GroupFooter = 5 };
struct FixedSection {
  int32_t code;
  AreaKind area;
  bool isHeader;
};
constexpr FixedSection kFixedSections[] = {
    {1, AreaKind::Report, true}, {2, AreaKind::Page, true},    {Detail, AreaKind::Detail, true},
    {7, AreaKind::Page, false},  {8, AreaKind::Report, false},
};

// ---- The files

struct DataReportFiles {
  explicit DataReportFiles(const std::string& path) : log(path), path(path) {}

  // Answers whether all are there. If not, the log says what is missing.
  bool Read() {
    std::optional<DsrBlock> report;
    if (!readForm(path, report)) return fail(textId::importFileNotOpened, {path});
    if (!report || guidFromText(report->classId) != kDataReportClass)
      return fail(textId::notDataReport, {path});
    design = std::move(*report);

    const auto bindings = DsrBinaryRef::Parse(design, "Bindings", path);
    if (!bindings) return fail(textId::noDataEnvironment, {path});
    const auto name = bindings->ReadTextBlob();
    if (!name) return fail(textId::importFileMissing, {"DataReport DSX", bindings->path});

    const std::string environmentPath = DsrFileBeside(path, *name + ".dsr");
    std::optional<DsrBlock> form;
    if (!readForm(environmentPath, form))
      return fail(textId::importFileMissing, {"DataEnvironment DSR", environmentPath});
    if (!form) return fail(textId::dataEnvironmentNotAccessible, {});
    environment.emplace(*form);
    environmentName = *name;
    return true;
  }

  bool fail(uint32_t textId, std::initializer_list<std::string_view> arguments) {
    log.Log(textId, arguments);
    return false;
  }

  DsrImportLog log;
  const std::string& path;
  DsrBlock design;
  std::string environmentName;
  std::optional<DataEnvironmentRecord> environment;

 private:
  // False when the file cannot be opened. It may be there and hold no form.
  static bool readForm(const std::string& file, std::optional<DsrBlock>& form) {
    try {
      form = DsrReadFormFile(file);
      return true;
    } catch (const CFileException&) {
      return false;
    }
  }
};

// ---- The report

class DataReportSections {
 public:
  // `command`: the one that the report reads.
  DataReportSections(RDReportDefinition& report, DataReportFiles& files, const std::string& command)
      : report_(report),
        files_(files),
        command_(command),
        environment_(*files.environment),
        controls_(report, environment_, files.path, files.log) {}

  void Import() {
    const DsrBlock& design = files_.design;
    for (const auto& [number, section] : design.List("Section", 0, design.Number("NumSections")))
      importSection(*section, design.Number("SectionCode" + std::to_string(number)));
  }

 private:
  void importSection(const DsrBlock& section, int32_t code) {
    const std::string name = section.Text("Name");
    RDGroupAreaPair* group = nullptr;
    RDSection* target = code == GroupHeader                           ? addGroups(name, group)
                        : code == Detail && showsParentsOnly(section) ? addParents(name, group)
                                                                      : findTarget(code, group);
    if (!target) return;
    SetSectionHeight(report_, *target, limitedLength(std::max(section.Number("Object.Height"), 0)));
    const DataReportPlace place{*target, name, code == Detail, group};
    for (const auto& [number, control] : section.List("Item", 0, section.Number("NumControls")))
      controls_.Import(*control, section.Number("ItemType" + std::to_string(number)), place);
  }

  // Null for a section that the report has no place for.
  RDSection* findTarget(int32_t code, RDGroupAreaPair*& group) {
    if (code == GroupFooter) {
      if (groups_.empty()) return nullptr;
      group = groups_.back();
      groups_.pop_back();
      return group ? sectionOf(*group, /*header=*/false) : nullptr;
    }
    const auto* fixed = std::ranges::find(kFixedSections, code, &FixedSection::code);
    return fixed == std::end(kFixedSections) ? nullptr
                                             : report_.GetSection(fixed->area, 0, 0, fixed->isHeader);
  }

  static RDSection* sectionOf(const RDGroupAreaPair& pair, bool header) {
    return pair.GetReportDefinition()->GetSection(AreaKind::Group, 0, pair.GetIdentifier().groupNumber,
                                                  header);
  }

  // A header belongs to the next command that the report reads, or to the groups that it is divided into.
  // These can have several fields: each makes a group, and the header's controls go to the innermost.
  RDSection* addGroups(const std::string& section, RDGroupAreaPair*& innermost) {
    const DeMember member = environment_.GetCommandForLevel(command_, headers_++);
    if (!member) {
      groups_.push_back(nullptr);  // The group's footer has no place either.
      return nullptr;
    }
    const DeCommand& command = *member.command;
    const std::vector<std::string> fields = member.isGrouping ? command.groupingFields : keyOf(command);
    const std::string& name = member.isGrouping ? command.groupingName : command.name;
    for (const std::string& field : fields) {
      if (innermost) SetSectionHeight(report_, *sectionOf(*innermost, /*header=*/true), 0);
      const auto column =
          environment_.ResolveControlField(name, field).value_or(DataEnvironmentRecord::Column{name, field});
      RDDatabaseFieldDefinition* condition = nullptr;
      if (report_.GetFieldManager().GetDatabaseField(column.field, column.table, condition)) {
        files_.log.Log(textId::importedFieldInvalid, {column.table, column.field, name, section});
        continue;
      }
      innermost = &addGroup(*condition, &field == &fields.back() ? "group" : "field");
    }
    groups_.push_back(innermost);
    if (!innermost) return nullptr;
    controls_.NoteGroup(name, *innermost);
    return sectionOf(*innermost, /*header=*/true);
  }

  // Whether the details show records that have others below them, and none of those.
  bool showsParentsOnly(const DsrBlock& details) const {
    bool showsParents = false;
    for (const auto& [number, control] : details.List("Item", 0, details.Number("NumControls"))) {
      const std::string member = control->Text("DataMember");
      const DeMember shown = member.empty() ? DeMember() : environment_.FindCommand(member);
      if (shown && !shown.isGrouping && environment_.GetChildren(*shown.command).empty()) return false;
      showsParents |= bool(shown);
    }
    return showsParents;
  }

  // The report reads them once for each record below. So they stand in the header of a group, which has one
  // part for each of them, and the details are empty.
  RDSection* addParents(const std::string& section, RDGroupAreaPair*& group) {
    RDSection* header = addGroups(section, group);
    groups_.pop_back();  // No footer belongs to it.
    if (!header) return findTarget(Detail, group);
    SetSectionHeight(report_, *sectionOf(*group, /*header=*/false), 0);
    SetSectionHeight(report_, *report_.GetSection(AreaKind::Detail), 0);
    return header;
  }

  // What tells two records of the command apart: two customers may have the same name.
  std::vector<std::string> keyOf(const DeCommand& command) const {
    std::vector<std::string> key;
    for (const DeCommand* child : environment_.GetChildren(command))
      for (const DeRelation& relation : child->relations)
        if (!std::ranges::count(key, relation.parentField)) key.push_back(relation.parentField);
    if (key.empty() && !command.fields.empty()) key.push_back(command.fields.front());
    return key;
  }

  RDGroupAreaPair& addGroup(RDFieldDefinition& condition, std::string othersName) {
    auto pair = std::make_unique<RDGroupAreaPair>(report_.GetNumberOfGroups(), &report_);
    RDGroupOptions options(&condition, /*condition=*/0, vrOriginalOrder);
    // Imported reports have these names, though nothing here reads them: of the groups that share a header,
    // the innermost has its controls and is "group", and the others are "field".
    options.SetSpecifiedOthersName(std::move(othersName));
    pair->SetGroupCondition(options);
    return report_.InsertGroupAreaPair(std::move(pair));
  }

  RDReportDefinition& report_;
  DataReportFiles& files_;
  const std::string& command_;
  const DataEnvironmentRecord& environment_;
  DataReportControls controls_;
  size_t headers_ = 0;
  // Groups whose footers are still to come, the innermost last. Null when its field is not in the report's
  // table.
  std::vector<RDGroupAreaPair*> groups_;
};

// A report over groups names those, and reads the command that they divide.
std::string commandOf(const std::string& member, const DataEnvironmentRecord& environment) {
  const DeMember known = member.empty() ? DeMember() : environment.FindCommand(member);
  return known ? known.command->name : member.substr(0, member.find(kEndOfGroupNames));
}

}  // namespace

ErrorCode ImportDataReportDesigner(RDReportDocument& document, IDispatch* project, const std::string& path) {
  DataReportFiles files(path);
  if (!files.Read()) return QMSetError(error::unsupportedVersion);

  const std::string command = commandOf(files.design.Text("DataMember"), *files.environment);
  const ComPtr<IDispatch> ownProject =
      project ? ComPtr<IDispatch>(project) : OpenProjectFolder(folderOf(QMFullPath(path)));
  if (failed(ImportDataEnvironmentCommand(&document, ownProject.get(), files.environmentName, command))) {
    files.fail(textId::dataEnvironmentNotAccessible, {});
    return QMSetError(error::unsupportedVersion);
  }

  RDReportDefinition& report = *document.GetReportDefinition();
  const auto margin = [&](std::string_view key) {
    return limitedLength(std::max(files.design.Number(key), 0));
  };
  report.SetPageMargins(
      {margin("LeftMargin"), margin("RightMargin"), margin("TopMargin"), margin("BottomMargin")});
  DataReportSections(report, files, command).Import();
  return 0;
}

}  // namespace vr
