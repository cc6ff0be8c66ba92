/*
 * Binds a client's rows to the features of one map layer. bindRows reads all rows through the
 * client's events, counts for each candidate layer how many rows name one of its features, lets
 * the client choose, and then adds the values of each row to the feature it names. The events come
 * in that order: data, choice, mismatches. The bound data has one row for each feature, in the
 * order of the layer's features and not of the client's rows. The tables at the end let clients
 * read it, with numbers from 1 over vectors that count from 0.
 */
#include "plugins/map/vrmap/dataset.h"

#include <cmath>

namespace vr::maps {

using mapControl::ControlEvent;

struct Match {
  std::shared_ptr<Layer> layer;  // one that the control does not show yet is new
  std::string name;
  double percent = 0;
  // Counts the client's rows that name a feature here, so two rows for one feature count twice.
  int32_t rows = 0;
  static const Members<Match> members;
};
const Members<Match> Match::members = {constant(mapControl::Match::Name, &Match::name),
                                       constant(mapControl::Match::Percent, &Match::percent),
                                       constant(mapControl::Match::Rows, &Match::rows)};

// ---- Events: arguments come last to first, and the client fills references.

namespace {

// The result holds only the address of the value, so the value must live until the event has been
// fired. T and the type must agree, as the client writes through the pointer by that type. Calls
// for a Variant name VARIANT as T because VT_VARIANT refers to the plain structure.
template <class T>
VARIANT referenceTo(T& value, VarType type) {
  VARIANT reference;
  VariantInit(&reference);
  reference.vt = VarType(type | VT_BYREF);
  reference.byref = &value;
  return reference;
}

}  // namespace

bool Client::requestData(const std::string& dataset, int32_t row, int16_t field, Variant& value) const {
  // The loop in readRows runs until this flag is true. A start at false would keep it running
  // forever for a client without a handler.
  VARIANT_BOOL isDone = VARIANT_TRUE;  // also when nobody answers
  Variant name(dataset), rowNumber(row), fieldNumber(field);
  VARIANT given[] = {referenceTo(isDone, VT_BOOL), referenceTo<VARIANT>(value, VT_VARIANT), fieldNumber,
                     rowNumber, name};
  events_.fire(int32_t(ControlEvent::RequestData), given);
  return !isDone;
}

// The name travels in a Variant that the client may overwrite, and is then read back into
// `region`. A client that leaves it alone gets the same name sought once more in bindRows.
void Client::reportMismatch(const std::string& dataset, int32_t row, std::string& region) const {
  Variant name(dataset), rowNumber(row), value(region);
  VARIANT given[] = {referenceTo<VARIANT>(value, VT_VARIANT), rowNumber, name};
  events_.fire(int32_t(ControlEvent::DataMismatch), given);
  region = value.text();
}

// `proposal` is a copy, which the client may overwrite with its own number. A cancel wins over
// whatever number stands there.
int16_t Client::choose(const std::shared_ptr<List<Match>>& matches, int16_t proposal) const {
  VARIANT_BOOL isCancelled = VARIANT_FALSE;
  // The flag is always 0.
  Variant flag(int16_t(0)), count(int16_t(matches->items.size())), list = served(matches);
  VARIANT given[] = {referenceTo(isCancelled, VT_BOOL), referenceTo(proposal, VT_I2), list, count, flag};
  events_.fire(int32_t(ControlEvent::ResolveDataBind), given);
  return isCancelled ? int16_t(0) : proposal;
}

// ---- Binding

namespace {

using Row = BoundData::Row;

// What is not finite counts as missing, and so do numbers that could not be added and squared.
std::optional<double> numberOf(Variant value) {
  // The square of 1e100 is 1e200, far below the largest double of about 1.8e308, so even long sums
  // of squares stay finite. Not-a-number fails the comparison below and drops out together with
  // infinity.
  constexpr double kMost = 1e100;
  // An empty VARIANT converts to 0, so it is ruled out before the conversion. Otherwise missing
  // data would count as a real zero.
  const bool isNumber = value.vt != VT_EMPTY && succeeded(value.changeType(VT_R8));
  return isNumber && std::abs(value.dblVal) < kMost ? std::optional(value.dblVal) : std::nullopt;
}

// Fields are numbered from 1. The first names the row's region, the others are its values.
std::vector<Row> readRows(const std::string& dataset, size_t fieldCount, const Client& client) {
  std::vector<Row> rows;
  Variant value;
  // Only the answer for field 1 decides whether there is a row. The answers for the other fields
  // are ignored, since the row is known to exist by then.
  for (int32_t row = 1; client.requestData(dataset, row, /*field=*/1, value); ++row) {
    Row read{value.text(), {}};
    for (size_t field = 2; field <= fieldCount; ++field) {
      // Cleared so that a field which the client leaves alone is missing, and does not repeat the
      // field before it.
      value = Variant();
      client.requestData(dataset, row, int16_t(field), value);
      read.values.push_back(numberOf(value));
    }
    rows.push_back(std::move(read));
  }
  return rows;
}

// The control's own layers come first, since of equal ones the first is taken.
std::shared_ptr<List<Match>> findMatches(const std::vector<Row>& rows, const Layers& layers) {
  auto matches = std::make_shared<List<Match>>();
  const auto add = [&](std::shared_ptr<Layer> layer) {
    // The client gets the count and the proposal as 16-bit numbers, so the list must not outgrow
    // them. A layer without features could take no row.
    if (layer->geography->features.empty() || matches->items.size() == INT16_MAX) return;
    const auto isKnown = [&](const Row& row) {
      return layer->geography->find(row.region) != Geography::npos;
    };
    const auto found = int32_t(std::count_if(rows.begin(), rows.end(), isKnown));
    // With 4 rows of which 3 are known this gives 75. Without rows it is 0, which avoids 0 / 0.
    const double percent = rows.empty() ? 0 : 100.0 * found / double(rows.size());
    matches->items.push_back(std::make_shared<Match>(Match{layer, layer->name, percent, found}));
  };
  for (const auto& layer : layers.items) add(layer);
  for (const std::string& file : mapFiles()) {
    const auto isShown = [&](const auto& layer) {
      return layer->geography->file == file;
    };
    // A map that the control shows already is in the list with its own layer, so its file is not
    // offered a second time. Layers made here from other files stay outside the control unless
    // bindRows inserts the chosen one.
    if (std::any_of(layers.items.begin(), layers.items.end(), isShown)) continue;
    if (const auto geography = openMap(file)) add(Layer::of(geography));
  }
  return matches;
}

// Percentages of 50, 80 and 80 give 2: max_element returns the first of equal ones, and 1 is added
// because clients count from 1. The list must not be empty, which bindRows checks first.
int16_t bestOf(const List<Match>& matches) {
  const auto isLess = [](const auto& a, const auto& b) {
    return std::tie(a->percent, a->rows) < std::tie(b->percent, b->rows);
  };
  return int16_t(std::max_element(matches.items.begin(), matches.items.end(), isLess) -
                 matches.items.begin() + 1);
}

// Adds the values of rows that belong to the same feature.
class Totals {
 public:
  // Keeps references, so both arguments must outlive it, and data.rows must already have one row
  // for each feature.
  Totals(BoundData& data, const std::vector<Field>& fields) : data_(data), fields_(fields) {}
  void add(size_t feature, const Row& row) {
    Row& to = data_.rows[feature];
    // The feature keeps the region's name as the first of its rows had it, even where the client
    // gave another name to find it.
    if (to.region.empty()) to.region = row.region;
    for (size_t i = 0; i < row.values.size(); ++i) {
      // Missing values are not counted, so an average is divided by the values that exist.
      if (!row.values[i]) continue;
      // The key is unique for each feature and value, as i stays below the number of values:
      // feature 2 with 3 values and i = 1 gives 7.
      const int count = ++counts_[feature * row.values.size() + i];
      const double value = *row.values[i];
      const mapControl::FieldTotal total = fields_[i + 1].total;  // Field 0 names the region.
      // The first value is taken as it is, whatever the total. Single matches no branch below and
      // so keeps that first value. An average moves by its share of the difference: 4, 8 and 3
      // give 4, then 6, then 5.
      if (count == 1)
        to.values[i] = value;
      else if (total == mapControl::Sum)
        *to.values[i] += value;
      else if (total == mapControl::Average)
        *to.values[i] += (value - *to.values[i]) / count;
      else if (total == mapControl::Largest)
        to.values[i] = std::max(*to.values[i], value);
      else if (total == mapControl::Smallest)
        to.values[i] = std::min(*to.values[i], value);
    }
  }

 private:
  BoundData& data_;
  const std::vector<Field>& fields_;
  std::unordered_map<size_t, int> counts_;  // of the values that are in each total
};

}  // namespace

// Each refusal comes before the layers are touched, so a failed or cancelled binding leaves them
// as they were. fields[0] names the region and the rest are values, which is why the loop over
// names starts at 1.
std::shared_ptr<const BoundData> bindRows(const std::string& name, const std::vector<Field>& fields,
                                          Layers& layers, std::shared_ptr<const View> view,
                                          const Client& client) {
  if (fields.empty()) refuse(E_INVALIDARG);
  const std::vector<Row> rows = readRows(name, fields.size(), client);
  const auto matches = findMatches(rows, layers);
  if (matches->items.empty()) refuse(E_FAIL);
  const int16_t choice = client.choose(matches, bestOf(*matches));
  if (!choice) refuse(E_ABORT);
  const std::shared_ptr<Layer> layer = matches->at(choice)->layer;
  // Layers are compared by identity: a match from the control carries the control's own pointer,
  // and one made from a file is new.
  if (std::find(layers.items.begin(), layers.items.end(), layer) == layers.items.end())
    layers.insert(layer, std::nullopt);

  auto data = std::make_shared<BoundData>();
  data->name = name;
  data->layer = layer;
  data->view = std::move(view);
  for (size_t i = 1; i < fields.size(); ++i) data->fields.push_back(fields[i].name);
  // Features that no row names keep an empty region and missing values, so the number of a feature
  // is a valid index here.
  data->rows.resize(layer->geography->features.size(),
                    {{}, std::vector<std::optional<double>>(fields.size() - 1)});
  Totals totals(*data, fields);
  for (size_t i = 0; i < rows.size(); ++i) {
    size_t feature = layer->geography->find(rows[i].region);
    if (feature == Geography::npos) {
      std::string region = rows[i].region;
      // Reports the same row number that requestData used. The name is sought once more
      // afterwards, and a row that still has no feature is left out.
      client.reportMismatch(name, int32_t(i + 1), region);
      feature = layer->geography->find(region);
    }
    if (feature != Geography::npos) totals.add(feature, rows[i]);
  }
  return data;
}

// ---- What clients see

const Members<FieldList> FieldList::members = {
    method<FieldList>(mapControl::FieldList::Add, [](FieldList& list, const Arguments& given) {
      list.fields.push_back(
          {given.get<std::string>(0), given.get<std::string>(1), given.get<mapControl::FieldTotal>(2)});
    })};

// Rows and fields count from 1, and the first field is the region.
static Variant valueAt(const BoundData& data, int32_t row, int32_t field) {
  // With two value fields, fields 1 to 3 are valid: 1 is the region, 2 is values[0] and 3 is
  // values[1].
  if (row < 1 || size_t(row) > data.rows.size() || field < 1 || size_t(field) > data.fields.size() + 1)
    refuse(DISP_E_BADINDEX);
  const Row& found = data.rows[size_t(row) - 1];
  if (field == 1) return found.region.empty() ? Variant() : Variant(found.region);
  const std::optional<double> value = found.values[size_t(field) - 2];
  return value ? Variant(*value) : Variant();
}

// RowCount is the number of features in the layer, not of rows that the client gave. FieldCount
// adds 1 for the region, in line with valueAt.
const Members<Dataset> Dataset::members = {
    method<Dataset>(mapControl::Dataset::Value,
                    [](Dataset& dataset, const Arguments& given) {
                      return valueAt(*dataset.data, given.get<int32_t>(0), given.get<int32_t>(1));
                    }),
    method<Dataset>(
        mapControl::Dataset::RowCount,
        [](Dataset& dataset, const Arguments&) { return Variant(int32_t(dataset.data->rows.size())); }),
    method<Dataset>(
        mapControl::Dataset::FieldCount,
        [](Dataset& dataset, const Arguments&) { return Variant(int32_t(dataset.data->fields.size() + 1)); }),
    method<Dataset>(mapControl::Dataset::Layer,
                    [](Dataset& dataset, const Arguments&) { return served(dataset.data->layer); }),
    part(mapControl::Dataset::Themes, &Dataset::themes),
};

}  // namespace vr::maps
