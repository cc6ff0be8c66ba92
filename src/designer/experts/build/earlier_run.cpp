// The steps that remove what an earlier run of the expert has made and the user has not chosen again.
#include "designer/experts/build/build_steps.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/groups/group_commands.h"
#include "report/commands/objects/clear_objects.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

const RDArea& areaOfHeadings(const RDReportDefinition& report) {
  const RDAreaPair* pair = report.GetPageAreaPair();
  return (pair ? pair : report.GetReportAreaPair())->GetHeaderArea();
}

RDTextObject* findText(const RDArea& area, const std::string& text) {
  for (auto& section : area.GetSections())
    if (RDTextObject* found = section->FindTextObjectByText(text)) return found;
  return nullptr;
}

// The line on which headings stand, by the first that nobody has edited.
std::optional<int32_t> findLineOfHeadings(const ExpertBuild& build) {
  for (const std::string& heading : build.settings.snapshot->headings)
    if (const RDTextObject* text = findText(areaOfHeadings(build.report), heading))
      return text->GetPosition().y;
  return {};
}

// A heading has the text of the field's heading, or was edited and stands above the field on their line. In
// older reports it may be the database's description, however long.
RDTextObject* findHeading(const ExpertBuild& build, const RDReportObject& shown,
                          const RDFieldDefinition& field, const std::string& text,
                          std::optional<int32_t> line) {
  const RDArea& area = areaOfHeadings(build.report);
  for (const std::string& known : {text, field.GetDatabaseDescription()})
    if (RDTextObject* found = known.empty() ? nullptr : findText(area, known)) return found;
  for (auto& section : area.GetSections())
    for (auto& object : section->GetObjects())
      if (object->IsTextObject() && object->GetPosition() == Point{shown.GetPosition().x, line.value_or(-1)})
        return static_cast<RDTextObject*>(object.get());
  return nullptr;
}

// Columns are laid out anew when others are chosen, and labels also for another size. Letters and forms have
// none: there each field stays that is still chosen.
bool staysInPlace(const ExpertBuild& build, const FieldReference& field) {
  const auto& chosen = build.settings.fields;
  const auto& before = build.settings.snapshot->fields;
  const auto isSame = [](const FieldReference& a, const FieldReference& b) {
    return a.get() == b.get();
  };
  const SectionLayoutRecord &label = build.settings.labelLayout, &labelBefore = build.report.settings.layout;
  if (build.IsFor({ExpertKind::MailingLabels}) &&
      (label.width != labelBefore.width || label.height != labelBefore.height))
    return false;
  if (build.IsFor({ExpertKind::FormLetter, ExpertKind::Form}))
    return std::ranges::any_of(chosen, [&](auto& other) { return isSame(other, field); });
  return std::ranges::equal(chosen, before, isSame);
}

ErrorCode removeField(ExpertBuild& build, const RDFieldDefinition& field, const std::string& headingBefore,
                      std::optional<int32_t> lineOfHeadings, bool stays) {
  RDReportObject* shown = build.report.GetDetailArea()->FindFieldObject(field);
  if (!shown) return 0;
  RDTextObject* heading = findHeading(build, *shown, field, headingBefore, lineOfHeadings);
  const bool isEdited = heading && heading->GetText() != headingBefore;
  const bool isRenamed = field.GetColumnHeading() != headingBefore;
  if (stays) {
    build.placedFields.insert(&field);
    return heading && isRenamed && !isEdited ? heading->SetText(field.GetColumnHeading()) : ErrorCode(0);
  }
  if (heading) {
    build.earlierHeadings = {heading->GetPosition().y, heading->GetHeight(), heading->GetFontAt(0),
                             heading->GetTextColourAt(0)};
    if (isEdited && !isRenamed) build.editedHeadings[&field] = heading->GetText();
    if (auto e = RemoveObject(build.report, *heading)) return e;
  }
  return RemoveObject(build.report, *shown);
}

// A picture that is still chosen stays as the user has placed it.
bool isChosen(const ReportExpertInfo& settings, const Block& picture) {
  const auto has = [&](const ExpertSectionContent& content) {
    return content.picture == picture;
  };
  return settings.logoPicture == picture || has(settings.reportHeaderContent) ||
         has(settings.pageHeaderContent) || has(settings.detailContent) ||
         std::ranges::any_of(settings.groups, [&](auto& group) { return has(group->content); });
}

// Clears the totals of `before` that are not chosen again. A percentage names the group that is its whole by
// the level, counted from 1: `levels` has the new level of each former group.
ErrorCode clearOthers(ExpertBuild& build, const RDAreaPair& pair,
                      const QMOwnerArray<GroupWizardSortItem>& before,
                      const QMOwnerArray<GroupWizardSortItem>& chosen,
                      std::span<const uint16_t> levels = {}) {
  for (auto& item : before) {
    GroupWizardSortItem same(*item);
    if (const uint16_t base = item->uses.percentageBase; base && base <= levels.size())
      same.uses.percentageBase = levels[base - 1];
    if (std::ranges::any_of(chosen, [&](auto& other) { return IsSameSummary(same, *other); })) continue;
    while (const RDFieldObject* shown = FindShown(pair, *item))
      if (auto e = ReportExpertInfo::RunCommand(std::make_unique<ClearObjectCommand>(build.document, *shown)))
        return e;
  }
  return 0;
}

}  // namespace

ErrorCode RemovePreviousExpertObjects(ExpertBuild& build) {
  ExpertReportSnapshot& earlier = *build.settings.snapshot;
  for (RDSection* section : build.report.GetSections()) section->RemoveUnusedGuidelines(/*all=*/true);
  const std::optional<int32_t> line = findLineOfHeadings(build);
  for (size_t i = 0; i < earlier.fields.size(); ++i)
    if (const FieldReference& field = earlier.fields[i])
      if (auto e = removeField(build, *field, earlier.headings[i], line, staysInPlace(build, field)))
        return e;
  // A copy, since ForgetObject takes them out of the snapshot.
  const std::vector<RDReportObject*> pictures = earlier.pictureObjects;
  for (size_t i = 0; i < pictures.size(); ++i) {
    if (isChosen(build.settings, earlier.pictures[i])) continue;
    build.settings.ForgetObject(*pictures[i]);
    if (auto e = RemoveObject(build.report, *pictures[i])) return e;
  }
  return 0;
}

ErrorCode ClearPreviousSummaries(ExpertBuild& build) {
  return clearOthers(build, *build.report.GetReportAreaPair(), build.settings.snapshot->grandTotals,
                     build.settings.grandTotals);
}

ErrorCode UpdatePreviousGroups(ExpertBuild& build) {
  ReportExpertInfo& settings = build.settings;
  const std::vector<RDGroupAreaPair*> before = FindGroups(build.report, settings.snapshot->groups),
                                      chosen = FindGroups(build.report, settings.groups);
  const auto newPlaceOf = [&](const RDGroupAreaPair* group) {
    return size_t(std::ranges::find(chosen, group) - chosen.begin());
  };
  std::vector<uint16_t> levels;
  for (const RDGroupAreaPair* group : before) levels.push_back(uint16_t(newPlaceOf(group) + 1));
  for (size_t i = before.size(); i--;) {
    if (!before[i]) continue;  // It was only a sort.
    const auto place = int32_t(newPlaceOf(before[i]));
    if (place < settings.groups.GetSize() && settings.groups[place]->existing) {
      if (auto e = clearOthers(build, *before[i], settings.snapshot->groups[int32_t(i)]->summaries,
                               settings.groups[place]->summaries, levels))
        return e;
    } else {
      if (auto e = MoveSubreportOutOf(build, *before[i])) return e;
      settings.ForgetAreaPair(*before[i]);
      if (auto e =
              ReportExpertInfo::RunCommand(std::make_unique<DeleteGroupCommand>(build.document, *before[i])))
        return e;
    }
  }
  build.report.SetGroupSortFields({});  // BuildSortFields sets them anew.
  return 0;
}

}  // namespace vr
