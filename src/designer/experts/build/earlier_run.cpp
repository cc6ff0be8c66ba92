#include "designer/experts/build/build_steps.h"
#include "report/bands/areas.h"
#include "report/commands/groups/group_commands.h"
#include "report/commands/objects/clear_objects.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// The heading of an object in the details has the field's heading as its text. One that the user has edited
// still stands right above.
RDTextObject* findHeading(const RDReportDefinition& report, const RDReportObject& shown,
                          const std::string& text) {
  const RDAreaPair* pair = report.GetPageAreaPair();
  if (!pair) pair = report.GetReportAreaPair();
  RDTextObject* above = nullptr;
  for (auto& section : pair->GetHeaderArea().GetSections()) {
    if (RDTextObject* heading = section->FindTextObjectByText(text)) return heading;
    for (auto& object : section->GetObjects())
      if (object->IsTextObject() && object->GetPosition().x == shown.GetPosition().x &&
          object->GetWidth() == shown.GetWidth())
        above = static_cast<RDTextObject*>(object.get());
  }
  return above;
}

ErrorCode removeField(ExpertBuild& build, const RDFieldDefinition& field, const std::string& heading) {
  RDReportObject* shown = build.report.GetDetailArea()->FindFieldObject(field);
  if (!shown) return 0;
  if (RDTextObject* text = findHeading(build.report, *shown, heading)) {
    build.headingTop = text->GetPosition().y;
    if (text->GetText() != heading && field.GetColumnHeading() == heading)
      build.editedHeadings[&field] = text->GetText();
    if (auto e = build.report.RemoveObject(*text)) return e;
  }
  return build.report.RemoveObject(*shown);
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

// `levels` has the new level of each group that there was, which percentages go by.
ErrorCode clearOthers(ExpertBuild& build, const RDAreaPair& pair,
                      const QMOwnerArray<GroupWizardSortItem>& before,
                      const QMOwnerArray<GroupWizardSortItem>& chosen,
                      std::span<const uint16_t> levels = {}) {
  if (pair.GetFooterArea().GetSections().IsEmpty()) return 0;
  const RDSection& footer = *pair.GetFooterArea().GetSections()[0];
  for (auto& item : before) {
    GroupWizardSortItem same(*item);
    if (const uint16_t base = item->uses.percentageBase; base && base <= levels.size())
      same.uses.percentageBase = levels[base - 1];
    if (std::ranges::any_of(chosen, [&](auto& other) { return IsSameSummary(same, *other); })) continue;
    while (const RDFieldObject* shown = FindShown(footer, *item))
      if (auto e = ReportExpertInfo::RunCommand(std::make_unique<ClearObjectCommand>(build.document, *shown)))
        return e;
  }
  return 0;
}

}  // namespace

ErrorCode RemovePreviousExpertObjects(ExpertBuild& build) {
  ExpertReportSnapshot& earlier = *build.settings.snapshot;
  for (RDSection* section : build.report.GetSections()) section->RemoveUnusedGuidelines(true);
  const auto isChosenField = [&](const FieldReference& field) {
    return std::ranges::any_of(build.settings.fields,
                               [&](auto& other) { return other.get() == field.get(); });
  };
  for (size_t i = 0; i < earlier.fields.size(); ++i) {
    const RDFieldDefinition* field = earlier.fields[i].get();
    if (!field) continue;
    if (build.IsFor({ExpertKind::Form}) && isChosenField(earlier.fields[i]))
      build.placedFields.insert(field);
    else if (auto e = removeField(build, *field, earlier.headings[i]))
      return e;
  }
  for (size_t i = 0; i < earlier.pictureObjects.size(); ++i)
    if (!isChosen(build.settings, earlier.pictures[i]))
      if (auto e = build.report.RemoveObject(*earlier.pictureObjects[i])) return e;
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
      settings.ForgetAreaPair(*before[i]);
      if (auto e =
              ReportExpertInfo::RunCommand(std::make_unique<DeleteGroupCommand>(build.document, *before[i])))
        return e;
    }
  }
  build.report.SetRecordSortFields({});
  build.report.SetGroupSortFields({});
  return 0;
}

}  // namespace vr
