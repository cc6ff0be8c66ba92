// What clients can do with every object of a report. The proxy of each kind has this one's interfaces too,
// and its own finds the shared slots here:
//
//   class RDSubreportObjectProxy
//       : public Faces<RDSubreportObjectProxy, ObjectProxyOf<RDSubreportObject>, ISubreportObject> { ... };
#pragma once
#include "automation/objects/format_lines.h"
#include "automation/objects/property_categories.h"
#include "automation/served/connected_font.h"
#include "automation/served/property_notices.h"
#include "served/IReportObject.h"

namespace vr {

class RDFontColour;
class RDSection;

class RDReportObjectProxy : public Categorized<PropertyNotices<ServedProxy>> {
 public:
  explicit RDReportObjectProxy(QMObjectWithProxy& object) : Categorized(object) {}

  const std::string& Name() const;
  Status SetName(Ready, const std::string&);
  VRObjectKind Kind() const;
  RDSection* Parent() const;

  // ---- The full rectangle's edges, but the content's size. Twips.
  int32_t Left() const;
  int32_t Top() const;
  int32_t Width() const;
  int32_t Height() const;
  Status SetLeft(Editable, int32_t);
  Status SetTop(Editable, int32_t);
  Status SetWidth(Editable, int32_t);
  Status SetHeight(Editable, int32_t);

  // ---- The frame
  static constexpr auto LeftLineStyle =
      lineStyle<&BorderValues::leftLineStyle>(BorderAttribute::LeftLineStyle);
  static constexpr auto RightLineStyle =
      lineStyle<&BorderValues::rightLineStyle>(BorderAttribute::RightLineStyle);
  static constexpr auto TopLineStyle = lineStyle<&BorderValues::topLineStyle>(BorderAttribute::TopLineStyle);
  static constexpr auto BottomLineStyle =
      lineStyle<&BorderValues::bottomLineStyle>(BorderAttribute::BottomLineStyle);
  static constexpr auto EnableTightHorizontal =
      border<&BorderValues::tightHorizontal>(BorderAttribute::TightHorizontal);
  static constexpr auto HasDropShadow = border<&BorderValues::dropShadow>(BorderAttribute::DropShadow);
  static constexpr auto BackColor = border<&BorderValues::backColour>(BorderAttribute::BackColour);
  static constexpr auto BorderColor = border<&BorderValues::borderColour>(BorderAttribute::BorderColour);

  // ---- How it prints. Not every kind has all of these.
  static constexpr auto Suppress = objectFormat<&ObjectLook::shown>(ObjectAttribute::Suppress).opposite();
  virtual bool CloseAtPageBreak() const;  // Boxes have a flag of their own for this.
  virtual Status SetCloseAtPageBreak(bool);
  static constexpr auto KeepTogether = objectFormat<&ObjectLook::keepTogether>(ObjectAttribute::KeepTogether);
  static constexpr auto CanGrow = objectFormat<&ObjectLook::canGrow>(ObjectAttribute::CanGrow);
  static constexpr auto HorAlignment = objectFormat<&ObjectLook::horAlignment>(ObjectAttribute::HorAlignment)
                                           .within(0, 4, error::invalidAlignment);
  Result<VRRotationAngle> TextRotationAngle() const;
  Status SetTextRotationAngle(Editable, VRRotationAngle);

  // ---- Each applies a changed copy, records the change and tells the report. While the object's section is
  // printed, E_ACCESSDENIED ends the call.
  Status ApplyAdornment(const RDAdornmentType&);
  Status ApplyObjectFormat(const RDReportObjectFormat&);
  Status ApplyTextFormat(const RDFontColour&);

  RDReportObject& object() const;
  // What a handler of a format event sets ends with that printing. So it is no change of the design.
  void RecordChange() const {
    if (!isInFormatEvent()) PropertyNotices::RecordChange();
  }
  virtual ConnectedFont* fontObject() { return nullptr; }  // Fields and texts have one.

 protected:
  bool isInFormatEvent() const;
  virtual Status place(const Rect& content);
};

// IReportObject, with the rules that all objects share. It is also the proxy of a kind that has no row.
class PlainObjectProxy
    : public Faces<PlainObjectProxy, ProxyOf<RDReportObject, RDReportObjectProxy>, IReportObject> {
 public:
  using Faces::Faces;
};
template <class T>
using ObjectProxyOf = ProxyOf<T, PlainObjectProxy>;

}  // namespace vr
