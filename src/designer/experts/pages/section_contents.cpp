/*
 * Serves the steps that work on the sections of a new report. One function fills a combo box with
 * the names of the sections and returns their contents in the same order, so that a row leads
 * directly to its content. The other loads a picture file into such a content.
 */
#include "designer/experts/pages/section_contents.h"

#include "designer/experts/pages/group_changes.h"
#include "designer/fields/field_list_item.h"
#include "framework/app/message.h"
#include "framework/choosers/preview_file_dialog.h"
#include "framework/picture/global_dib.h"
#include "text_ids.h"

namespace vr {

std::vector<ExpertSectionContent*> ListSectionContents(CComboBox& list, ReportExpertInfo& settings) {
  enum { ReportHeader, PageHeader, GroupHeader, Details };  // in the order of their names
  // Has to come first: it removes groups without a field, which the loop below would dereference,
  // and no pointer to the content of a deleted group is collected.
  FollowFields(settings);
  std::vector<ExpertSectionContent*> contents;
  const auto add = [&](ExpertSectionContent& content, int name, auto... arguments) {
    list.AddString(QMFormatMessage(textId::sectionNames + uint32_t(name), arguments...).value_or(""));
    // Added together with its row, which keeps both lists parallel.
    contents.push_back(&content);
  };
  add(settings.reportHeaderContent, ReportHeader, "");
  add(settings.pageHeaderContent, PageHeader, "");
  // Two contents stand before the groups, whose numbers begin with 1.
  for (auto& group : settings.groups)
    add(group->content, GroupHeader, int32_t(contents.size()) - 1,
        ": " + FieldDisplayName(*group->options.GetConditionField(), true));
  add(settings.detailContent, Details, "");
  list.SetCurSel(0);
  return contents;
}

bool AskForPicture(CWnd* parent, Block& picture) {
  QMPreviewFileDialog dialog(/*open=*/true, {}, {}, OFN_FILEMUSTEXIST | OFN_HIDEREADONLY,
                             resourceText(textId::imageFilter), parent);
  if (dialog.DoModal() != IDOK) return false;
  GlobalDib chosen;
  if (auto e = chosen.LoadFromFile(dialog.GetPathName())) {
    QMReportError(e, parent);
    return false;
  }
  // Reached only after the file has loaded, so a failure cannot cost the previous picture.
  picture = chosen.Detach();
  return true;
}

}  // namespace vr
