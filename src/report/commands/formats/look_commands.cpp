/*
 * Changes the look of an object already in a report. Formats, borders and conditions go through
 * value commands, whose get stores the present state and whose set applies a given one; formats
 * and borders travel as archive snapshots, so they must be bound to the object again after
 * reading. Border and picture changes can also need room, so they run several steps: a small inner
 * command changes the object itself, and others move it or grow its section.
 */
#include "report/commands/formats/look_commands.h"

#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/commands/objects/object_fonts.h"
#include "report/commands/sections/section_command.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/formats/field_format.h"
#include "report/formats/font_colour.h"
#include "report/needs/grids.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/picture_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// Writes a format into a snapshot. Callers may pass the result of a getter unchecked, since null,
// for an object without such a format, becomes an error here.
template <class Format>
ErrorCode keepFormat(const RDReportDefinition& report, const Format* format, Snapshot& kept) {
  if (!format) return QMSetError(error::notSupported);
  return kept.write(report, [&](QMArchive& archive) { return format->WriteArchive(archive); });
}

// For use in constructor initialisers, which cannot return an error code, so a failure to write is
// thrown instead.
template <class Format>
Snapshot newFormat(const RDReportDocument& report, const Format& format) {
  Snapshot kept;
  QMThrowError(keepFormat(*report.GetReportDefinition(), &format, kept));
  return kept;
}

// The format that comes out belongs to no object yet. Each caller that goes on to set it calls
// bindFormulas first.
template <class Format>
ErrorCode readFormat(RDReportDefinition& report, const Snapshot& kept, Format& format) {
  return kept.read(report, [&](QMArchive& archive) { return format.ReadArchive(archive, report); });
}

// A format's formulas may ask for the field's value, and in a cross-tab for the grid. One that does not fit
// the field stays stale, and says why when it runs.
template <class Format>
void bindFormulas(RDReportObject& object, Format& format) {
  if (object.IsFieldObjectInCrossTab()) static_cast<void>(format.SetOwnerObject(&object));
  static_cast<void>(format.SetCurrentFieldValueSource(object.GetFieldDefinition()));
}

// What differs by the format: the command's name, and how an object's format is read and set.
template <class Format>
struct FormatRow;

template <>
struct FormatRow<RDReportObjectFormat> {
  static constexpr int32_t kName = textId::changeFormat;
  static const RDReportObjectFormat* of(const RDReportObject& object) { return object.GetObjectFormat(); }
  static ErrorCode give(RDReportObject& object, const RDReportObjectFormat& format) {
    // Compared before the new format is set; afterwards the object would already have the new
    // rotation and no turn would be noticed.
    const bool turns = format->rotation != (*object.GetObjectFormat())->rotation;
    if (auto e = SetObjectFormat(*object.GetReportDefinition(), object, format)) return e;
    // A text's layout was made for the old direction, so it has to be made again after a turn.
    if (turns && object.IsTextObject()) object.InvalidateLayout();
    return 0;
  }
};

template <>
struct FormatRow<RDFieldFormat> {
  static constexpr int32_t kName = textId::changeFormat;
  static const RDFieldFormat* of(const RDReportObject& object) { return object.GetFieldFormat(); }
  static ErrorCode give(RDReportObject& object, const RDFieldFormat& format) {
    // Having a field format is not enough: an object of another class is refused here.
    auto* field = dynamic_cast<RDFieldObject*>(&object);
    return field ? SetFieldObjectValue(*object.GetReportDefinition(), *field, format)
                 : QMSetError(error::notSupported);
  }
};

template <>
struct FormatRow<RDFontColour> {
  static constexpr int32_t kName = textId::changeFont;
  static const RDFontColour* of(const RDReportObject& object) { return object.GetFontColour(); }
  static ErrorCode give(RDReportObject& object, const RDFontColour& look) {
    return SetObjectProperty(*object.GetReportDefinition(), object, look);
  }
};

// A grid makes room for a border, some of it in its texts. Undo gives them their sizes back.
struct BorderInGrid {
  Snapshot border;
  std::optional<GridSizes> sizes = {};  // nothing: those that follow from the border
};

// The step of ChangeAdornmentCommand that sets the border itself. It has no name of its own, and a
// new border comes without grid sizes, so the first set lets the grid work them out, while a state
// stored by get brings its sizes along.
class SetBorder : public ValueCommand<BorderInGrid, ObjectCommand> {
 public:
  SetBorder(RDReportDocument& report, const ObjectLocation& location, Snapshot border)
      : ValueCommand(BorderInGrid{std::move(border)}, report, kNoName, location) {}

 private:
  ErrorCode get(BorderInGrid& kept) const override {
    RDReportObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    // Outside a grid the owner is null, the cast gives null as well, and sizes stays empty.
    if (const auto* grid = dynamic_cast<const GridContents*>(object->GetOwningGridObject()))
      kept.sizes = grid->GetSizes();
    return keepFormat(GetReportDefinition(), object->GetAdornment(), kept.border);
  }
  ErrorCode set(const BorderInGrid& kept) override {
    RDReportObject* object = nullptr;
    RDAdornmentType border;
    if (auto e = findObject(object)) return e;
    if (auto e = readFormat(GetReportDefinition(), kept.border, border)) return e;
    // Must come before SetAdornment, so that the border's formulas already know their field when
    // the object receives them.
    bindFormulas(*object, border);
    if (auto* grid = dynamic_cast<GridContents*>(object->GetOwningGridObject())) {
      // Built while the object still has its old border and place, and told only after the grid
      // has taken its new sizes.
      ObjectSectionNotice notice(*object, 0, 0);  // Flags and tag: the move is a step of a larger change.
      if (auto e = object->SetAdornment(border)) return e;
      // Recalculating from the old border on undo could miss sizes that the grid had before, so
      // stored ones win.
      if (kept.sizes)
        grid->SetSizes(*kept.sizes);
      else
        grid->OnBorderChanged();
      tellObjectMoved(notice);
    } else if (auto e = object->SetAdornment(border)) {
      return e;
    }
    // Sent in a grid and outside one alike, once the border and any grid sizes are in place.
    ReportObjectNotice changed(*object);
    GetReportDefinition().Changed(ChangeObjectProperties, &changed);
    return 0;
  }
};

// Takes the border by value, so the object's own border is not touched while the new values are
// laid over its copy.
RDAdornmentType withValues(RDAdornmentType border, const BorderValues& values) {
  border.SetValues(values);
  return border;
}

// Crops and scales a picture. Undo gives back its place together with its scale, which may be finer than the
// one that follows from the size.
class RecropCommand : public ObjectCommand {
 public:
  RecropCommand(RDReportDocument& report, const ObjectLocation& location, const PictureScale& scale)
      : ObjectCommand(report, kNoName, location), scale_(scale) {}

  bool CanUndo() const override { return true; }
  // The place is kept before the picture changes, because Undo has no other source for it. If
  // keeping it fails, the picture is left as it was.
  ErrorCode Do() override {
    RDGraphicObject* picture = nullptr;
    if (auto e = findObject(picture)) return e;
    if (auto e = before_.keep(*picture, location_)) return e;
    return RecropPicture(GetReportDefinition(), *picture, scale_);
  }
  // Moving back restores more than the position, so clients are told of changed content too.
  ErrorCode Undo() override {
    RDGraphicObject* picture = nullptr;
    if (auto e = findObject(picture)) return e;
    if (auto e = before_.moveBack(*picture, {.flags = 0})) return e;
    TellObjectChanged(*picture, ChangeObjectContent);
    return 0;
  }

 private:
  PictureScale scale_;
  ObjectPlace before_;
};

}  // namespace

// ---- Formats

template <class Format>
FormatCommand<Format>::FormatCommand(RDReportDocument& report, const RDReportObject& object,
                                     const Format& format)
    : ValueCommand(newFormat(report, format), report, FormatRow<Format>::kName, object) {}

// An object that cannot be found is passed on as a null format, which keepFormat answers with
// error::notSupported.
template <class Format>
ErrorCode FormatCommand<Format>::get(Snapshot& format) const {
  const RDReportObject* object = GetObject();
  return keepFormat(GetReportDefinition(), object ? FormatRow<Format>::of(*object) : nullptr, format);
}

// Reads into a local format first, so a snapshot that cannot be read leaves the object unchanged.
// The formulas are bound before the format is given, and FormatRow knows which setter fits.
template <class Format>
ErrorCode FormatCommand<Format>::set(const Snapshot& kept) {
  RDReportObject* object = nullptr;
  Format format;
  if (auto e = findObject(object)) return e;
  if (auto e = readFormat(GetReportDefinition(), kept, format)) return e;
  bindFormulas(*object, format);
  return FormatRow<Format>::give(*object, format);
}

// The member templates are defined in this source file, so other files can link only to the types
// named here. A further format needs its own FormatRow and its own line below.
template class FormatCommand<RDReportObjectFormat>;
template class FormatCommand<RDFieldFormat>;
template class FormatCommand<RDFontColour>;

// ---- Borders

ChangeAdornmentCommand::ChangeAdornmentCommand(RDReportDocument& report, const RDReportObject& object,
                                               const RDAdornmentType& border)
    : ObjectCommand(report, textId::changeAdornment, object),
      border_(newFormat(report, border)),
      steps_(document) {}

ChangeAdornmentCommand::ChangeAdornmentCommand(RDReportDocument& report, const RDReportObject& object,
                                               const BorderValues& border)
    : ChangeAdornmentCommand(report, object, withValues(*object.GetAdornment(), border)) {}

// Sets the border first and then makes room for it. In a grid, the grid has already resized and
// only the section may need to grow; elsewhere the object is moved and resized by the request
// measured beforehand.
ErrorCode ChangeAdornmentCommand::Do() {
  RDReportObject* object = nullptr;
  RDAdornmentType border;
  Snapshot before;
  if (auto e = findObject(object)) return e;
  if (auto e = keepFormat(GetReportDefinition(), object->GetAdornment(), before)) return e;
  // Both snapshots come from the same writer, so equal ones mean an unchanged border. That counts
  // as success, with no step run.
  if (before == border_) return 0;
  if (auto e = readFormat(GetReportDefinition(), border_, border)) return e;
  // Measured before the border is set: the request also says how high the object was with the old one.
  const MoveResizeRequest request = makeRoomForBorder(*object, border);
  // The step gets the location and the stored snapshot, and reads and binds its own border; the
  // local one served only for measuring.
  if (auto e = steps_.run(std::make_unique<SetBorder>(GetDocument(), location_, border_))) return e;
  // The grid's bottom is read after the step above, when it includes the room made for the border.
  if (const RDReportObject* grid = object->GetOwningGridObject())  // It has made room by itself.
    return growSection(steps_, GetDocument(), *grid->GetSection(), grid->GetFullRect().bottom,
                       error::sectionNotGrown);
  return steps_.run(std::make_unique<MoveResizeCommand>(GetDocument(), *object, request));
}

ErrorCode ChangeAdornmentCommand::Undo() {
  return undoGrowing(steps_, location_);
}

// ---- Highlighting

HighlightingCommand::HighlightingCommand(RDReportDocument& report, const RDReportObject& field,
                                         std::vector<HighlightRule> rules)
    : ValueCommand(std::move(rules), report, textId::highlighting, field) {}

// An empty list passes for a field of any type, so conditions can always be removed. One rule on a
// text field, or on an object without a field definition, gives error::notSupported.
ErrorCode HighlightingCommand::Check() {
  RDFieldObject* object = nullptr;
  if (auto e = findObject(object)) return e;
  const RDFieldDefinition* field = object->GetFieldDefinition();
  return newValue().empty() || (field && field->IsNumeric()) ? 0 : QMSetError(error::notSupported);
}

ErrorCode HighlightingCommand::get(std::vector<HighlightRule>& rules) const {
  RDFieldObject* field = nullptr;
  if (auto e = findObject(field)) return e;
  rules = field->GetHighlightingConditions();
  return 0;
}

ErrorCode HighlightingCommand::set(const std::vector<HighlightRule>& rules) {
  RDFieldObject* field = nullptr;
  if (auto e = findObject(field)) return e;
  // Comes before the notice is built, because the notice reads HasConditionalFormulas from the
  // field.
  if (auto e = field->SetHighlightingConditions(rules)) return e;
  // Nothing has moved: this notice also tells clients of new conditions. The last argument says, as in
  // MoveNotice, that it is no step of a larger change.
  ObjectSectionNotice notice(*field, field->GetSection(), field->GetFullRect(),
                             field->HasConditionalFormulas(), 1);
  GetReportDefinition().Changed(ChangeObjectMoved, &notice);
  return 0;
}

// ---- Pictures

ChangePictureFormatCommand::ChangePictureFormatCommand(RDReportDocument& report,
                                                       const RDReportObject& picture,
                                                       const PictureScale& scale)
    : ObjectCommand(report, textId::changeFormat, picture), scale_(scale), steps_(document) {}

// Works out how low the picture will reach at the new scale, grows the section to that point, and
// only then crops and scales.
ErrorCode ChangePictureFormatCommand::Do() {
  RDGraphicObject* picture = nullptr;
  if (auto e = findObject(picture)) return e;
  // Refused before any step has run, so there is nothing to take back.
  if (scale_.scaleX <= 0 || scale_.scaleY <= 0) return QMSetError(error::notSupported);
  // Where the picture does not know its natural size, it is worked back from the present one:
  // without a crop, a picture 1440 wide at half scale counts as 2880 wide.
  const Size natural =
      picture->GetNaturalSize().value_or(picture->GetCropScale().UnscaleSize(picture->GetSize()));
  // The copy is limited to what the picture has to crop; scale_ keeps the request as it came.
  PictureScale scale = scale_;
  scale.ClampCrop(natural);

  // What the border adds below the content stays the same at any scale. With a full bottom of 1060
  // and a content bottom of 1000 it is 60; at y 200 and a new height of 1500, the section must
  // reach 200 + 1500 + 60 = 1760.
  const int32_t borderBelow = picture->GetFullRect().bottom - picture->GetContentRect().bottom;
  const int32_t bottom = picture->GetPosition().y + scale.Apply(natural).cy + borderBelow;
  if (auto e = growSection(steps_, GetDocument(), *picture->GetSection(), bottom, error::sectionNotGrown))
    return e;
  // Passes the limited scale, the same one that the bottom was calculated from.
  return steps_.run(std::make_unique<RecropCommand>(GetDocument(), location_, scale));
}

}  // namespace vr
