// The texts of a chart's slices. They stand within the slices, or beside the pie at the ends of lines.
#pragma once
#include "plugins/chart/qztsdk80/types/pie_body.h"

namespace vr::chartEngine {

// What a part of the whole says. Formats that are none for percentages leave the number of decimals to us.
std::string percentText(double part, ChartNumberFormat);

class PieLabels {
 public:
  // Each pie has a room of this size. No slice is pulled out farther than `offset`.
  PieLabels(const Plot&, const PieBody::Form&, double offset, double roomWidth, double roomHeight);
  // `part` is the slice's part of its pie, negative for a negative value, and `size` the pie's radius as a
  // part of the largest one's.
  void add(const Plot&, int group, const PieSlice&, double part, double size);
  // Answers the radius, up to the largest, that leaves room for the labels beside the pies.
  double choosePlaces(double largestRadius);
  // The distance from the pies' middle to the end of what stands below them.
  double roomBelow(double radius) const;
  void draw(Plot&, int group, const PieBody&, const RectF& room) const;

 private:
  struct Label {
    int group;
    PieSlice slice;
    LabelText text;
    bool isBeside;
    double size;
  };
  struct Placed {
    const Label* label;
    double y;
    Path leader;
  };
  double moveBeside(double largestRadius);
  void dropCutNames();
  void keepNumbers();  // Labels that have one lose their names.
  size_t countPlaced(double radius) const;
  std::optional<Text> within(const Label&, const PieBody&) const;
  std::vector<Placed> placeBeside(int group, const PieBody&, const RectF& room, double side) const;
  Path leaderTo(const PieSlice&, double y, const PieBody&, double side) const;
  const ShownData& data_;
  PieBody::Form form_;
  FontSpec font_;
  double fullSize_;  // of the font, which gets smaller where there is little room
  // reach_: points from the pie to the labels beside it. spread_: how far the slices reach that are pulled
  // out, in radii. width_, height_: the room of each pie.
  double lineHeight_, reach_, spread_, width_, height_;
  double most_ = 0;  // the widest text beside a pie
  std::vector<Label> labels_;
};

}  // namespace vr::chartEngine
