/*
 * Reads the look of a line or a box into a DrawingFormat, and carries the difference between two
 * of them over to an object. The difference is first merged into the object's own format, and the
 * result is written back. ChangeDrawing does this with a copy of the former look for undoing.
 * FormatDrawingCommand runs it as its first step and then makes room in the sections, so that undo
 * and redo cover both through the recorded steps.
 */
#include "designer/format/objects/drawing_format.h"

#include "report/bands/section.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/sections/section_command.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/formats/line_pen.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_format.h"
#include "text_ids.h"

namespace vr {

DrawingFormat GetDrawingFormat(const RDDrawingObject& object) {
  const BorderValues& border = **object.GetAdornment();
  DrawingFormat format{.lineStyle = VRLineStyle(object.GetLineStyle()),
                       .lineWidth = border.lineWidth,
                       .lineColour = border.borderColour,
                       .extendToBottomOfSection = object.extendToBottomOfSection,
                       .suppressed = !(*object.GetObjectFormat())->shown};
  // For a line, the values that only boxes have keep their defaults.
  if (const auto* box = dynamic_cast<const RDBoxObject*>(&object)) {
    format.fillColour = border.backColour;
    format.dropShadow = border.dropShadow;
    format.closeAtPageBreak = box->closeAtPageBreak;
    format.corner = border.corner;
  }
  return format;
}

DrawingFormat GetChangedFormat(const RDDrawingObject& object, const DrawingFormat& before,
                               const DrawingFormat& now) {
  DrawingFormat format = GetDrawingFormat(object);
  // Takes a value that differs from the old one or was chosen expressly. If the width goes from 20
  // to 40, an object with 60 gets 40; if it stays 20 without being chosen, that object keeps 60;
  // if 20 was chosen again, it gets 20.
  const auto take = [](const auto& old, const auto& changed, auto& target, bool isChosen = false) {
    if (isChosen || changed != old) target = changed;
  };
  // Comes first, because the test for the width below looks at the merged style, not at the one
  // the object had.
  take(before.lineStyle, now.lineStyle, format.lineStyle, now.chosen.lineStyle);
  // A dashed or dotted line is always thin, so it takes no width that was chosen for a solid one.
  if (!IsBrokenLine(format.lineStyle) || IsBrokenLine(now.lineStyle))
    take(before.lineWidth, now.lineWidth, format.lineWidth, now.chosen.lineWidth);
  take(before.lineColour, now.lineColour, format.lineColour, now.chosen.lineColour);
  take(before.extendToBottomOfSection, now.extendToBottomOfSection, format.extendToBottomOfSection);
  take(before.suppressed, now.suppressed, format.suppressed);
  if (!dynamic_cast<const RDBoxObject*>(&object)) return format;
  take(before.fillColour, now.fillColour, format.fillColour, now.chosen.fillColour);
  take(before.corner, now.corner, format.corner);
  // Compares what is in effect, not the bare flags. When a square box with a shadow gets rounded
  // corners, this goes from true to false, and the target loses its shadow although `dropShadow`
  // itself was not touched. Closing at page breaks turns true in the same way.
  take(before.DropsShadow(), now.DropsShadow(), format.dropShadow);
  take(before.ClosesAtPageBreak(), now.ClosesAtPageBreak(), format.closeAtPageBreak);
  return format;
}

// A failure can leave the object partly changed, since the style and the flags are set before the
// adornment and the object format. ChangeDrawing therefore keeps the former look to give back.
ErrorCode ApplyDrawingChanges(RDDrawingObject& object, const DrawingFormat& before,
                              const DrawingFormat& now) {
  const DrawingFormat own = GetDrawingFormat(object), wanted = GetChangedFormat(object, before, now);
  if (wanted.lineStyle != own.lineStyle) object.SetLineStyle(wanted.lineStyle);
  object.extendToBottomOfSection = wanted.extendToBottomOfSection;

  // Copied after SetLineStyle, so that it contains whatever this call changed in the adornment. An
  // earlier copy would overwrite that with the former state.
  RDAdornmentType border = *object.GetAdornment();
  BorderValues& values = border.edit();
  values.lineWidth = wanted.lineWidth;
  values.borderColour = wanted.lineColour;
  if (auto* box = dynamic_cast<RDBoxObject*>(&object)) {
    values.backColour = wanted.fillColour;
    values.corner = wanted.corner;
    values.dropShadow = wanted.dropShadow;
    box->closeAtPageBreak = wanted.closeAtPageBreak;
  }
  if (auto e = object.SetAdornment(border)) return e;

  if (wanted.suppressed == own.suppressed) return 0;
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().shown = !wanted.suppressed;
  return object.SetObjectFormat(format);
}

// ---- The command

namespace {

// Changes the object alone and leaves the heights of the sections to FormatDrawingCommand.
class ChangeDrawing : public ObjectCommand {
 public:
  ChangeDrawing(RDReportDocument& report, const ObjectLocation& location, const DrawingFormat& before,
                const DrawingFormat& now)
      : ObjectCommand(report, kNoName, location), before_(before), now_(now) {}

  bool CanUndo() const override { return true; }
  ErrorCode Do() override {
    return change([this](RDDrawingObject& object) {
      // Must be taken before anything changes: both Undo and the recovery from a failure give this
      // look back.
      former_ = lookOf(object);
      const ErrorCode failure = ApplyDrawingChanges(object, before_, now_);
      return failure ? recoverFrom(failure, document, [&] { return give(object, former_); }) : ErrorCode(0);
    });
  }
  ErrorCode Undo() override {
    return change([this](RDDrawingObject& object) { return give(object, former_); });
  }

 private:
  // All that a format can change of an object.
  struct Look {
    BorderValues border;
    bool shown = true, extendToBottomOfSection = false, closeAtPageBreak = false;
  };

  static Look lookOf(const RDDrawingObject& object) {
    const auto* box = dynamic_cast<const RDBoxObject*>(&object);
    return {**object.GetAdornment(), (*object.GetObjectFormat())->shown, object.extendToBottomOfSection,
            box && box->closeAtPageBreak};
  }

  static ErrorCode give(RDDrawingObject& object, const Look& look) {
    object.extendToBottomOfSection = look.extendToBottomOfSection;
    if (auto* box = dynamic_cast<RDBoxObject*>(&object)) box->closeAtPageBreak = look.closeAtPageBreak;
    RDAdornmentType border = *object.GetAdornment();
    border.SetValues(look.border);
    if (auto e = object.SetAdornment(border)) return e;
    RDReportObjectFormat format = *object.GetObjectFormat();
    // The object format is set only if the visibility really differs.
    if (format->shown == look.shown) return 0;
    format.edit().shown = look.shown;
    return object.SetObjectFormat(format);
  }

  // Shared by Do and Undo. The object is looked up each time instead of being kept as a pointer
  // between the calls. The notice is made while the object still has its old state, and is sent
  // only if `run` succeeds.
  ErrorCode change(const std::function<ErrorCode(RDDrawingObject&)>& run) {
    RDDrawingObject* object = nullptr;
    if (auto e = findObject(object)) return e;
    ObjectSectionNotice notice(*object, /*flags=*/1, /*tag=*/0);  // 1: not only a step of a larger change
    if (auto e = run(*object)) return e;
    tellObjectMoved(notice);
    return 0;
  }

  DrawingFormat before_, now_;
  Look former_;
};

}  // namespace

FormatDrawingCommand::FormatDrawingCommand(RDReportDocument& report, const RDDrawingObject& object,
                                           const DrawingFormat& before, const DrawingFormat& now)
    : ObjectCommand(report, textId::changeFormat, object), before_(before), now_(now), steps_(document) {}

ErrorCode FormatDrawingCommand::Do() {
  RDDrawingObject* object = nullptr;
  // Looked up before the first step, so that a missing object fails before anything has changed.
  if (auto e = findObject(object)) return e;
  if (auto e = steps_.run(std::make_unique<ChangeDrawing>(GetDocument(), location_, before_, now_))) return e;
  // Must come second, because it reads the line width that the step has just set.
  return makeRoom(*object);
}

// A new width may reach beyond the sections. The lines of a box lie inside its rectangle: so the section
// where it begins needs room for its upper line, and the one where it ends for its lower line.
ErrorCode FormatDrawingCommand::makeRoom(const RDDrawingObject& object) {
  // Growing runs through `steps_`, so undoing the command gives the sections their old heights
  // too.
  const auto grow = [&](const RDSection& section, int32_t height) {
    return growSection(steps_, GetDocument(), section, height, error::sectionNotGrown);
  };
  const RDSection& section = *object.GetSection();
  const Rect full = object.GetFullRect();
  // Only a horizontal line gets thicker downwards; a vertical one spreads sideways and needs no
  // more height.
  if (const auto* line = dynamic_cast<const RDLineObject*>(&object))
    return line->IsHorizontal() ? grow(section, full.bottom) : ErrorCode(0);
  const int32_t width = (*object.GetAdornment())->lineWidth;
  // With a width of 100, a box from 200 to 700 asks for 300 here, enough for its upper line. One
  // from 200 to 350 is too low for two such lines, so it asks for its whole extent, 350.
  if (auto e = grow(section, full.height() > 2 * width ? full.top + width : full.bottom)) return e;
  const RDSection* end = object.GetEndSection();
  // Nothing is left to do if the box ends in the section where it begins, or if its end already
  // lies at least one line width deep in the other section.
  if (!end || end == &section || object.endPoint.y >= width) return 0;
  if (auto e = grow(*end, width)) return e;
  // With a width of 100 and an end at 30, the end moves down to 100 and keeps its x. The section
  // was asked to grow first, so that the new end fits into it.
  return steps_.run(std::make_unique<MoveResizeCommand>(
      GetDocument(), object,
      MoveResizeRequest{
          .rect = object.GetContentRect(), .endSection = end, .end = {object.endPoint.x, width}}));
}

}  // namespace vr
