// The client's rows, as they belong to the features of a layer.
#pragma once
#include "platform/com/connection.h"
#include "plugins/map/vrmap/layer.h"
#include "plugins/map/vrmap/theme.h"

namespace vr::maps {

// A value of a dataset, or one that a theme shows. Only for a theme the source is read: it is the number of
// the dataset's field. `total` says what becomes of several rows for one feature.
struct Field {
  std::string source, name;
  mapControl::FieldTotal total = mapControl::Single;
};
struct FieldList {
  std::vector<Field> fields;
  static const Members<FieldList> members;
};

struct Dataset {
  std::shared_ptr<const BoundData> data;
  Themes themes;
  static const Members<Dataset> members;
};

struct Match;  // a layer to which the rows may belong

// What the control asks its client while a dataset is bound.
class Client {
 public:
  explicit Client(EventPoint& events) : events_(events) {}
  // Answers false when there is no such row.
  bool requestData(const std::string& dataset, int32_t row, int16_t field, Variant& value) const;
  // The client can put another name in the place of one that no feature has.
  void reportMismatch(const std::string& dataset, int32_t row, std::string& region) const;
  // Answers the number of the chosen one, from 1; 0 when the client cancels.
  int16_t choose(const std::shared_ptr<List<Match>>&, int16_t proposal) const;

 private:
  EventPoint& events_;
};

// Reads the client's rows, finds the layer that they belong to, and adds it to the layers of the view unless
// it is there.
std::shared_ptr<const BoundData> bindRows(const std::string& name, const std::vector<Field>&, Layers&,
                                          std::shared_ptr<const View>, const Client&);

}  // namespace vr::maps
