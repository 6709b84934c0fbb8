#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "common/interface_record.h"
#include "engine/plugins/protocol/host_interface.h"
#include "pellix/host/curves/shader_curves.h"

namespace {

using DataRequest = int32_t (*)(ZqCurve curve, int32_t request, int32_t count, void* data);

// A curve as plug-ins have it.
template <DataRequest ask, class Key>
struct OwnedCurve {
  OwnedCurve() { EXPECT_EQ(ask(0, kZqMakeCurve, 0, &handle), 0); }
  ~OwnedCurve() { EXPECT_EQ(ask(handle, kZqDestroyCurve, 0, nullptr), 0); }
  OwnedCurve(const OwnedCurve&) = delete;

  int32_t Ask(int32_t request, int32_t count = 0, void* data = nullptr) const {
    return ask(handle, request, count, data);
  }
  template <class T>
  int32_t Set(int32_t request, T value) const {
    return Ask(request, 0, &value);
  }
  int32_t Get(int32_t request) const {
    int32_t number = -1;
    EXPECT_EQ(Ask(request, 0, &number), 0);
    return number;
  }
  int32_t SetKeys(std::vector<Key> keys) const {
    return Ask(kZqSetAllKeys, int32_t(keys.size()), keys.data());
  }
  std::vector<float> Places() const {
    std::vector<float> places;
    for (int32_t i = 0; i < Get(kZqCountKeys); ++i) {
      Key key;
      EXPECT_EQ(Ask(kZqGetKey, i, &key), 0);
      places.push_back(reinterpret_cast<float&>(key));
    }
    return places;
  }
  std::string Stored() const {
    std::string bytes(size_t(Get(kZqGetStoredSize)), '?');
    EXPECT_EQ(Ask(kZqStore, int32_t(bytes.size()), bytes.data()), 0);
    return bytes;
  }

  ZqCurve handle = 0;
};

using Color = std::array<float, 4>;
struct GradientCurve : OwnedCurve<Zq_GradientDataRequest, ZqGradientKey> {
  Color At(float x) const {
    Color color = {x};
    EXPECT_EQ(Ask(kZqEvaluate, 0, color.data()), 0);
    return color;
  }
};
struct GraphCurve : OwnedCurve<Zq_GraphDataRequest, ZqGraphPoint> {
  float At(float x) const {
    EXPECT_EQ(Ask(kZqEvaluate, 0, &x), 0);
    return x;
  }
};

TEST(Gradients, MixTheColorsOfTheirKeys) {
  const GradientCurve gradient;
  EXPECT_EQ(gradient.At(-1), (Color{1, 0, 0, 0}));
  EXPECT_EQ(gradient.At(0.5f), (Color{1, 0.5f, 0.5f, 0.5f}));
  EXPECT_EQ(gradient.At(2), (Color{1, 1, 1, 1}));
  gradient.Set(kZqGradientSetIntensity, 0.5f);
  EXPECT_EQ(gradient.At(0.5f), (Color{1, 0.25f, 0.25f, 0.25f}));

  // With less spread a key's place has more of its colour.
  EXPECT_EQ(gradient.SetKeys({{0, {0, 0, 0, 0}, 0}, {0.5f, {1, 1, 1, 1}, 0}, {1, {0, 0, 0, 0}, 0}}), 0);
  gradient.Set(kZqGradientSetIntensity, 1.0f);
  EXPECT_EQ(gradient.At(0.5f)[1], 1);
  gradient.Set(kZqGradientSetSpread, 3.0f);
  const float wide = gradient.At(0.25f)[1];
  gradient.Set(kZqGradientSetSpread, 0.0f);
  EXPECT_GT(gradient.At(0.25f)[1], wide);
}

TEST(Graphs, RunThroughTheirPoints) {
  const GraphCurve graph;
  EXPECT_EQ(graph.At(0.25f), 0.25f);
  EXPECT_EQ(graph.At(1.5f), 1.5f);
  EXPECT_EQ(graph.At(-0.5f), -0.5f);
  graph.Set(kZqGraphSetMode, int32_t{kZqSmooth});
  EXPECT_EQ(graph.At(1.5f), 1);
  EXPECT_EQ(graph.At(0.25f), 0.15625f);  // 3 t^2 - 2 t^3

  EXPECT_EQ(graph.SetKeys({{0, 0.2f, 0}, {0.3f, 0.9f, 0}, {0.3f, 0.5f, 0}, {1, 0.1f, 0}}), 0);
  for (const int32_t mode : {kZqLinear, kZqSmooth, kZqSpline}) {
    graph.Set(kZqGraphSetMode, mode);
    EXPECT_FLOAT_EQ(graph.At(0), 0.2f);
    EXPECT_FLOAT_EQ(graph.At(0.3f), 0.9f);
    EXPECT_FLOAT_EQ(graph.At(1), 0.1f);
  }
  graph.Set(kZqGraphSetMode, int32_t{9});
  EXPECT_EQ(graph.Get(kZqGraphGetMode), kZqSpline);
  graph.Set(kZqGraphSetMode, int32_t{-9});
  EXPECT_EQ(graph.Get(kZqGraphGetMode), kZqLinear);
}

TEST(Curves, LetTheirKeysBeEdited) {
  using Places = std::vector<float>;
  const GradientCurve gradient;
  const GraphCurve graph;
  ZqGradientKey key{0.5f, {1, 1, 0, 0}, 9};
  ZqGraphPoint point{0.5f, 1, 9};
  EXPECT_EQ(gradient.Ask(kZqInsertKey, 1, &key), 0);
  EXPECT_EQ(graph.Ask(kZqInsertKey, 1, &point), 0);
  EXPECT_EQ(gradient.Places(), (Places{0, 0.5f, 1}));
  EXPECT_EQ(graph.Places(), (Places{0, 0.5f, 1}));
  for (const int32_t index : {-1, 3, INT32_MAX, INT32_MIN}) {
    for (const int32_t request : {kZqGetKey, kZqSetKey, kZqInsertKey}) {
      EXPECT_EQ(gradient.Ask(request, index, &key), -3);
      EXPECT_EQ(graph.Ask(request, index, &point), -3);
    }
    EXPECT_EQ(gradient.Ask(kZqDeleteKey, index), 0);
    EXPECT_EQ(graph.Ask(kZqDeleteKey, index), 0);
  }
  EXPECT_EQ(gradient.Ask(kZqGetKey, 1, &key), 0);
  EXPECT_EQ(key.flags, 9u);

  // A graph keeps its ends, and both keep two keys.
  EXPECT_EQ(graph.Ask(kZqDeleteKey, 0), 0);
  EXPECT_EQ(graph.Ask(kZqDeleteKey, 2), 0);
  EXPECT_EQ(graph.Get(kZqCountKeys), 3);
  EXPECT_EQ(graph.Ask(kZqDeleteKey, 1), 0);
  EXPECT_EQ(graph.Places(), (Places{0, 1}));
  EXPECT_EQ(gradient.Ask(kZqDeleteKey, 0), 0);
  EXPECT_EQ(gradient.Ask(kZqDeleteKey, 0), 0);
  EXPECT_EQ(gradient.Places(), (Places{0.5f, 1}));
  EXPECT_EQ(gradient.Ask(kZqGradientReset), 0);
  EXPECT_EQ(gradient.Places(), (Places{0, 1}));
}

TEST(Curves, HaveNoMoreKeysThanTheyMay) {
  const GradientCurve gradient;
  EXPECT_EQ(gradient.SetKeys(std::vector<ZqGradientKey>(30)), 0);
  EXPECT_EQ(gradient.Get(kZqCountKeys), 24);
  EXPECT_EQ(gradient.SetKeys(std::vector<ZqGradientKey>(1)), -3);
  ZqGradientKey key = {};
  EXPECT_EQ(gradient.Ask(kZqInsertKey, 1, &key), -3);
  gradient.Set(kZqSetMostKeys, int32_t{5});  // there are more
  EXPECT_EQ(gradient.Get(kZqGetMostKeys), 24);
  gradient.Set(kZqSetMostKeys, int32_t{25});
  EXPECT_EQ(gradient.Ask(kZqInsertKey, 1, &key), 0);
  EXPECT_EQ(gradient.Get(kZqCountKeys), 25);
  gradient.Ask(kZqGradientReset);
  gradient.Set(kZqSetMostKeys, int32_t{-5});
  EXPECT_EQ(gradient.Get(kZqGetMostKeys), 2);
}

// ---- Stored ones ----

std::string StoredGradient(int32_t mostKeys = 24, int32_t keyCount = 3) {
  ByteWriter bytes;
  bytes.Add(FourCC("GRAD"), 1, 1.0f, 0.5f, mostKeys, 1, 2, 3, 4, 5, 6, 7, 8, keyCount);
  bytes.Add(0.0f, 1.0f, 0.0f, 0.0f, 0.0f, 7);
  bytes.Add(0.5f, 1.0f, 1.0f, 0.5f, 0.0f, 8);
  bytes.Add(1.0f, 1.0f, 0.0f, 0.0f, 1.0f, 9);
  return bytes.Content();
}

std::string StoredGraph() {
  ByteWriter bytes;
  bytes.Add(FourCC("GRAF"), 1, int32_t{kZqSmooth}, 24, 1, 2, 3, 4, 5, 6, 7, 8, 3);
  bytes.Add(0.0f, 1.0f, 7, 0.5f, 0.0f, 8, 1.0f, 1.0f, 9);
  return bytes.Content();
}

// Whatever is missing, the curve stays as it was.
template <class Curve>
void ExpectReadOnlyWhole(const std::string& stored, int32_t failure) {
  const Curve curve;
  const std::string before = curve.Stored();
  for (size_t size = 0; size < stored.size(); ++size) {
    std::vector<char> part(stored.begin(), stored.begin() + int64_t(size));
    part.reserve(1);  // so that it has an address
    EXPECT_EQ(curve.Ask(kZqReadStored, int32_t(size), part.data()), failure) << size;
    EXPECT_EQ(curve.Ask(kZqStore, int32_t(size), part.data()), size < before.size() ? failure : 0) << size;
  }
  EXPECT_EQ(curve.Stored(), before);
  std::string whole = stored;
  EXPECT_EQ(curve.Ask(kZqReadStored, int32_t(whole.size()), whole.data()), 0);
  EXPECT_EQ(curve.Stored(), stored);
  EXPECT_EQ(curve.Ask(kZqReadStored, -1, whole.data()), failure);
  for (const size_t damaged : {0, 7}) {
    whole = stored;
    ++whole[damaged];
    EXPECT_EQ(curve.Ask(kZqReadStored, int32_t(whole.size()), whole.data()), failure);
  }
}

TEST(StoredCurves, AreReadWholeOrNotAtAll) {
  EXPECT_EQ(GradientCurve().Stored().size(), 104u);
  EXPECT_EQ(GraphCurve().Stored().size(), 76u);
  ExpectReadOnlyWhole<GradientCurve>(StoredGradient(), -4);
  ExpectReadOnlyWhole<GraphCurve>(StoredGraph(), -3);
}

TEST(StoredCurves, CannotAskForMoreThanTheyHold) {
  const GradientCurve gradient;
  const struct {
    int32_t mostKeys, keyCount, result, keysThen;
  } kCases[] = {
      {INT32_MAX, INT32_MAX, -4, 2}, {INT32_MAX, 4, -4, 2}, {2, 3, 0, 2}, {-1, INT32_MIN, 0, 2}, {3, 9, 0, 3},
  };
  for (const auto& [mostKeys, keyCount, result, keysThen] : kCases) {
    std::string stored = StoredGradient(mostKeys, keyCount);
    EXPECT_EQ(gradient.Ask(kZqReadStored, int32_t(stored.size()), stored.data()), result);
    EXPECT_EQ(gradient.Get(kZqCountKeys), keysThen);
    EXPECT_GE(gradient.Get(kZqGetMostKeys), keysThen);
  }
}

TEST(StoredCurves, OfShadersAreEvaluatedLikeOthers) {
  const std::string gradient = StoredGradient(), graph = StoredGraph();
  const auto read = [](uint32_t kind, const std::string& bytes) {
    return ReadShaderCurve(kind, reinterpret_cast<const uint8_t*>(bytes.data()), uint32_t(bytes.size()));
  };
  const uint32_t first = read(InterfaceRec::kGradient, gradient), second = read(InterfaceRec::kGraph, graph);
  Color color = {0.5f};
  EXPECT_EQ(Zq_GradientDataRequest(first, kZqEvaluate, 0, color.data()), 0);
  EXPECT_EQ(color, (Color{1, 0.5f, 0.25f, 0}));
  float y = 0.5f;
  EXPECT_EQ(Zq_GraphDataRequest(second, kZqEvaluate, 0, &y), 0);
  EXPECT_EQ(y, 0);
  FreeShaderCurve(InterfaceRec::kGradient, first);
  FreeShaderCurve(InterfaceRec::kGraph, second);
  EXPECT_EQ(Zq_GradientDataRequest(first, kZqEvaluate, 0, color.data()), -1);

  EXPECT_EQ(read(InterfaceRec::kGraph, gradient), 0u);
  EXPECT_EQ(read(1, gradient), 0u);
  EXPECT_EQ(ReadShaderCurve(InterfaceRec::kGradient, nullptr, 104), 0u);
  EXPECT_EQ(ReadShaderCurve(InterfaceRec::kGradient, reinterpret_cast<const uint8_t*>(&color), UINT32_MAX),
            0u);
}

// ---- Wrong requests ----

TEST(CurveRequests, NeedACurveOfTheirKind) {
  const GradientCurve gradient;
  const GraphCurve graph;
  EXPECT_LE(gradient.handle, UINT32_MAX);
  float number[4] = {};
  ZqCurve made = 1;
  for (const ZqCurve other : {ZqCurve(0), graph.handle, gradient.handle + (ZqCurve(1) << 32), ~ZqCurve(0)}) {
    EXPECT_EQ(Zq_GradientDataRequest(other, kZqEvaluate, 0, number), -1);
    EXPECT_EQ(Zq_GradientDataRequest(other, kZqDestroyCurve, 0, nullptr), -1);
  }
  EXPECT_EQ(gradient.Ask(kZqMakeCurve, 0, &made), -1);
  EXPECT_EQ(Zq_GradientDataRequest(0, kZqMakeCurve, 0, nullptr), -4);
}

template <class Curve>
void ExpectAnswersToNull(int32_t reset) {
  const Curve curve;
  Color data = {};
  for (int32_t request = 200; request <= 215; ++request) {
    const bool takesNull = request == reset || request == kZqDeleteKey;
    EXPECT_EQ(curve.Ask(request), takesNull ? 0 : -4) << request;
    if (takesNull) {
      EXPECT_EQ(curve.Ask(request, 0, data.data()), -4) << request;
    }
  }
  EXPECT_EQ(curve.Ask(kZqDestroyCurve, 0, data.data()), -4);
  for (const int32_t request : {0, 99, 102, 199, 215, -1}) EXPECT_EQ(curve.Ask(request, 0, data.data()), -2);
}

TEST(CurveRequests, TakeDataWhereTheyNeedIt) {
  ExpectAnswersToNull<GradientCurve>(kZqGradientReset);
  ExpectAnswersToNull<GraphCurve>(kZqGraphReset);
  EXPECT_EQ(Zq_GradientControlRequest(0, 0, 0, nullptr), -1);
  EXPECT_EQ(Zq_GraphControlRequest(0, 0, 0, nullptr), -1);
}

}  // namespace
