// The legend: a key and a text for each series or group. When they are many it takes more columns, and in the
// end an ellipsis stands for the rest.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class Legend {
 public:
  Legend(const Plot&, const ChartType&);
  void takeRoom(RectF& area);  // Cuts its place off the area. It takes none when there is too little.
  void draw(Plot&) const;

 private:
  struct Entry {
    int number;  // of the series or group
    LabelText text;
  };
  double entryWidth() const;
  void measureTexts();
  // Lays the texts into columns and rows. Answers the room for each text.
  double arrange(double width, double height, bool isBeside);
  void drawKey(Plot&, int entry, PointF middle) const;
  const ChartType& type_;
  FontSpec font_;
  int place_;  // a ChartLegendPlace
  bool listsSeries_, isOfSlices_;
  std::vector<Entry> entries_;
  double lineHeight_, keySize_, keyWidth_, textWidth_ = 0;
  size_t columns_ = 0, rows_ = 0;
  RectF box_;
};

}  // namespace vr::chartEngine
