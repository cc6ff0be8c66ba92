// A section as its clients hold it. They change its design, add objects to it, and hear when it is about to
// be printed: what they change then lasts for that one printing.
#pragma once
#include "automation/objects/property_categories.h"
#include "automation/objects/report_objects.h"
#include "automation/served/field_argument.h"
#include "automation/served/property_notices.h"
#include "automation/structure/band_options.h"
#include "automation/structure/section_names.h"
#include "model/ISectionEvent.h"
#include "platform/com/connection.h"
#include "report/bands/section.h"
#include "served/ISection.h"

namespace vr {

class RDReportObject;
struct DrawingSpan;

class SectionEvents : public Categorized<PropertyNotices<ServedProxy>, PropertiesOf::Section> {
 public:
  explicit SectionEvents(QMObjectWithProxy& section) : Categorized(section) {}
  EventPoint& formatEvents() { return format_; }

 protected:
  std::vector<CConnectionPoint*> connectionPoints() override { return {&format_, &propertyNotices()}; }

 private:
  EventPoint format_{*this, ISectionEvent::iid};
};

class RDSectionProxy : public Faces<RDSectionProxy, ProxyOf<RDSection, SectionEvents>, ISection>,
                       public CommonBandOptions<RDSectionProxy> {
 public:
  using Faces::Faces;

  const std::string& Name() const { return object().GetName(); }
  Status SetName(Ready, const std::string&);
  int32_t Height() const { return object().GetHeight(); }  // twips
  Status SetHeight(Editable, int32_t);                     // No lower than its objects reach.
  int32_t MinimumHeight() const { return object().GetMinimumHeight(); }
  int32_t Width() const { return object().GetWidth(); }
  RDArea* Parent() const { return object().GetArea(); }
  int16_t Number() const;  // from 0, among all sections of the report
  Kept<CMReportObjects> ReportObjects() { return makeKept<CMReportObjects>(object()); }

  static constexpr auto BackColor =
      bandOption<RDSectionProxy, &BandOptions::backColor>(SectionOption::BackColor);
  static constexpr auto UnderlaySection =
      bandOption<RDSectionProxy, &BandOptions::underlaySection>(SectionOption::UnderlaySection);
  static constexpr auto SuppressIfBlank =
      bandOption<RDSectionProxy, &BandOptions::suppressIfBlank>(SectionOption::SuppressIfBlank);
  const RDSectionOptions& options() const { return object().GetSectionOptions(); }
  Status ApplyOptions(const RDSectionOptions&, SectionOption changed);

  // ---- New objects (new_objects.cpp). The section grows to hold them.
  using Added = Result<RDReportObject*>;
  Added AddFieldObject(Ready, const FieldArgument&, int32_t left, int32_t top);
  Added AddBlobFieldObject(Ready, const FieldArgument&, int32_t left, int32_t top);
  Added AddSpecialVarFieldObject(Ready, VRSpecialVarType, int32_t left, int32_t top);
  // The last argument is the operation's second field or its N; for a percentage, the level of the whole.
  // Null when the section shows that summary already.
  Added AddSummaryFieldObject(Ready, const FieldArgument&, VRSummaryType, int32_t left, int32_t top,
                              const VARIANT& secondFieldOrFactor);
  // Makes a formula named like "UnboundNumber1", for the client to give it a value.
  Added AddUnboundFieldObject(Ready, VRFieldValueType, int32_t left, int32_t top);
  // A formatted text has paragraphs where the text has line ends.
  Added AddTextObject(Ready, const std::string&, int32_t left, int32_t top, std::optional<bool> formatted);
  // A line or a box may end in a later section.
  Added AddLineObject(Ready, int32_t left, int32_t top, int32_t right, int32_t bottom,
                      const std::optional<SectionArgument>& end);
  Added AddBoxObject(Ready, int32_t left, int32_t top, int32_t right, int32_t bottom,
                     const std::optional<SectionArgument>& end);
  Added AddPictureObject(Ready, const std::string& path, int32_t left, int32_t top);
  // Only a main report has subreports: a subreport would lose its own when it is saved.
  Added AddSubreportObject(Ready, std::string name, int32_t left, int32_t top);
  Added ImportSubreport(Ready, const std::string& path, int32_t left, int32_t top);
  // A cross-tab that has only its grand totals. E_OUTOFMEMORY when the report can take no more.
  Added AddCrossTabObject(Ready, int32_t left, int32_t top);
  // Adds a chart. Only a chart of a cross-tab has fields from the start.
  Added AddGraphObject(Ready, VRGraphDataType, int32_t left, int32_t top, const VARIANT& crossTab);

  // By a position from 1, a name, or the object itself. A field in the details takes its heading along.
  Status DeleteObject(Ready, const VARIANT&);

 private:
  RDReportDefinition& report() const { return *object().GetReportDefinition(); }
  RDReportObject& place(std::unique_ptr<RDReportObject>, const Rect&);
  Added addField(RDFieldDefinition&, Point);
  Added addDrawing(std::unique_ptr<RDReportObject> (*make)(const DrawingSpan&), const Rect&,
                   const std::optional<SectionArgument>& end);
  Added addSubreport(RDReportDocument&, Point);
};

}  // namespace vr
