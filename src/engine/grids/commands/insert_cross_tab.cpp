#include "engine/grids/commands/insert_cross_tab.h"

#include "engine/grids/object/cross_tab_object.h"
#include "text_ids.h"

namespace vr {

InsertCrossTabCommand::InsertCrossTabCommand(RDReportDocument& report,
                                             const VCrossTabDescription& description,
                                             const RDSection& section, const Rect& rect)
    : InsertObjectCommand(report, textId::insertCrossTab, section, rect),
      failure_(description.ApplyTo(description_)) {}

ErrorCode InsertCrossTabCommand::BuildObject(RDSection& section, Rect& rect,
                                             std::unique_ptr<RDReportObject>& object) {
  auto style = std::make_unique<RDCrossTabStyle>();
  style->ApplyDescription(description_);
  style->formats = description_.formats;
  std::unique_ptr<RDCrossTabObject> made = RDCrossTabObject::CreateFromExpert(section, std::move(style));
  if (!made) return QMSetError(error::memoryFull);
  const ErrorCode failure = made->GetDefinition().ApplyDescription(description_);
  made->GetStyle().formats = {};
  if (failure) return failure;
  rect.right = rect.left + made->GetWidth();
  rect.bottom = rect.top + made->GetHeight();
  object = std::move(made);
  return 0;
}

}  // namespace vr
