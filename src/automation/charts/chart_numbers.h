// What clients call the types, the data and the legend's places of charts. Several of their numbers may mean
// the same; then the first row of it has the one that they read. Those without a name stand in no
// enumeration: clients can put them, and never read them.
#pragma once
#include <algorithm>
#include <optional>

#include "charts/chart/chart_style_settings.h"
#include "charts/data/value_grid_definition.h"

namespace vr {

template <class Client, class Engine>
struct ChartNumber {
  Client client;
  Engine engine;
};

inline constexpr ChartNumber<VRGraphDataType, ValueGridKind> kGraphDataNumbers[] = {
    {vrGroupGraph, ValueGridKind::Group},
    {vrDetailGraph, ValueGridKind::Detail},
    {vrCrossTabGraph, ValueGridKind::CrossTab},
    {vrOlapGraph, ValueGridKind::Olap},
};

inline constexpr ChartNumber<int32_t, ChartLegendPosition> kLegendNumbers[] = {
    {vrPlaceRight, ChartLegendPosition::Right},
    {vrPlaceLeft, ChartLegendPosition::Left},
    {vrPlaceBottom, ChartLegendPosition::Bottom},
    {vrPlaceCustom, ChartLegendPosition::Custom},
    {0, ChartLegendPosition::Right},
    {1, ChartLegendPosition::Bottom},
    {2, ChartLegendPosition::Custom},
};

// All others are the numbers of their subtypes.
inline constexpr ChartNumber<int32_t, ChartSubtype> kGraphTypeNumbers[] = {
    {vrStackedAreaGraph, ChartSubtype::StackedAreas},
    {vrPercentAreaGraph, ChartSubtype::PercentAreas},
    {vrFaked3DStackedAreaGraph, ChartSubtype::DeepStackedAreas},
    {vrFaked3DPercentAreaGraph, ChartSubtype::DeepPercentAreas},
    {20, ChartSubtype::StackedAreas},
    {23, ChartSubtype::DeepStackedAreas},
    {vrXYScatterGraph, ChartSubtype::Scatter},
    {71, ChartSubtype::Scatter},
    {72, ChartSubtype::Scatter},
    {73, ChartSubtype::Scatter},
    {vrRegularRadarGraph, ChartSubtype::Radar},
    {82, ChartSubtype::Radar},
    {vrBubbleGraph, ChartSubtype::Bubbles},
    {91, ChartSubtype::Bubbles},
    {vrHighLowGraph, ChartSubtype::HighLow},
    {101, ChartSubtype::HighLow},
    {102, ChartSubtype::HighLow},
    {103, ChartSubtype::HighLow},
    {vrHighLowOpenCloseGraph, ChartSubtype::HighLowOpenClose},
    {105, ChartSubtype::HighLowOpenClose},
};

template <class Client, class Engine, size_t n>
std::optional<Engine> engineNumber(const ChartNumber<Client, Engine> (&rows)[n], int32_t client) {
  const auto row = std::ranges::find(rows, Client(client), &ChartNumber<Client, Engine>::client);
  return row == std::end(rows) ? std::nullopt : std::optional(row->engine);
}
template <class Client, class Engine, size_t n>
std::optional<Client> clientNumber(const ChartNumber<Client, Engine> (&rows)[n], Engine engine) {
  const auto row = std::ranges::find(rows, engine, &ChartNumber<Client, Engine>::engine);
  return row == std::end(rows) ? std::nullopt : std::optional(row->client);
}

}  // namespace vr
