#include "pellix/host/calls.h"
#include "pellix/host/curves/curve_table.h"
#include "pellix/host/curves/stored_curves.h"

enum CurveFailure : int32_t {
  kNoCurve = -1,
  kNoRequest = -2,
  kNoIndex = -3,
  kWrongData = -4,
  kException = -5
};

// ---- What only one kind has ----

static int32_t Serve(Gradient& gradient, int32_t request, void* data) {
  auto* const numbers = static_cast<float*>(data);
  switch (request) {
    case kZqEvaluate:
      gradient.Evaluate(*numbers, *static_cast<float(*)[4]>(data));
      return 0;
    case kZqGradientSetSpread:
      gradient.spread = *numbers;
      return 0;
    case kZqGradientSetIntensity:
      gradient.intensity = *numbers;
      return 0;
  }
  return kNoRequest;
}

static int32_t Serve(Graph& graph, int32_t request, void* data) {
  switch (request) {
    case kZqEvaluate: {
      auto* const number = static_cast<float*>(data);
      *number = graph.Evaluate(*number);
      return 0;
    }
    case kZqGraphGetMode:
      *static_cast<int32_t*>(data) = graph.mode;
      return 0;
    case kZqGraphSetMode:
      graph.mode = std::clamp<int32_t>(*static_cast<int32_t*>(data), kZqLinear, kZqSpline);
      return 0;
  }
  return kNoRequest;
}

// ---- What all have ----

template <class Curve>
static int32_t GetStoredSize(Curve& curve, int32_t& size) {
  CStream measure;
  StoreCurve(curve, measure);
  if (measure.GetError()) return Curve::kNotStored;
  size = measure.GetPosition();
  return 0;
}

template <class Curve>
static int32_t Store(Curve& curve, void* buffer, int32_t size) {
  CMemStream out(buffer, size);
  StoreCurve(curve, out);
  return out.GetError() ? Curve::kNotStored : 0;
}

template <class Curve>
static int32_t ReadStored(Curve& curve, const void* data, int32_t size) {
  std::optional<Curve> stored = ReadStoredCurve<Curve>(data, size);
  if (!stored) return Curve::kNotStored;
  curve = std::move(*stored);
  return 0;
}

template <class Curve>
static int32_t ServeAny(Curve& curve, int32_t request, int32_t count, void* data) {
  auto& keys = curve.keys;
  const auto keyCount = int32_t(keys.size());
  const bool isIndex = count >= 0 && count < keyCount;
  auto* const number = static_cast<int32_t*>(data);
  auto* const key = static_cast<typename Curve::Key*>(data);
  switch (request) {
    case Curve::kResetRequest:
      curve.Reset();
      return 0;
    case kZqGetStoredSize:
      return GetStoredSize(curve, *number);
    case kZqStore:
      return Store(curve, data, count);
    case kZqReadStored:
      return ReadStored(curve, data, count);
    case kZqCountKeys:
      *number = keyCount;
      return 0;
    case kZqGetKey:
      if (!isIndex) return kNoIndex;
      *key = keys[size_t(count)];
      return 0;
    case kZqSetKey:
      if (!isIndex) return kNoIndex;
      keys[size_t(count)] = *key;
      return 0;
    case kZqInsertKey:
      if (!isIndex || keyCount >= curve.mostKeys) return kNoIndex;
      keys.insert(keys.begin() + count, *key);
      curve.KeepEnds();
      return 0;
    case kZqSetAllKeys:
      if (count < Curve::kFewestKeys) return kNoIndex;
      keys.assign(key, key + std::min(count, curve.mostKeys));
      return 0;
    case kZqDeleteKey:
      if (!isIndex || keyCount <= Curve::kFewestKeys || !curve.MayDelete(size_t(count))) return 0;
      keys.erase(keys.begin() + count);
      curve.KeepEnds();
      return 0;
    case kZqGetMostKeys:
      *number = curve.mostKeys;
      return 0;
    case kZqSetMostKeys:
      curve.mostKeys = std::max(*number, keyCount);
      return 0;
  }
  return Serve(curve, request, data);
}

template <class Curve>
static int32_t Request(ZqCurve handle, int32_t request, int32_t count, void* data) {
  Curve* const curve = curveTable.Find<Curve>(handle);
  if (request == kZqMakeCurve ? handle != 0 : !curve) return kNoCurve;
  const bool takesNoData =
      request == kZqDestroyCurve || request == Curve::kResetRequest || request == kZqDeleteKey;
  if (takesNoData != !data) return kWrongData;
  return Guarded<int32_t>(kException, [=] {
    if (request == kZqMakeCurve) {
      auto& made = *static_cast<ZqCurve*>(data);
      made = 0;
      made = curveTable.Add(Curve());
      return 0;
    }
    if (request == kZqDestroyCurve) {
      curveTable.Remove(handle);
      return 0;
    }
    return ServeAny(*curve, request, count, data);
  });
}

int32_t Zq_GradientDataRequest(ZqCurve gradient, int32_t request, int32_t count, void* data) {
  return Request<Gradient>(gradient, request, count, data);
}

int32_t Zq_GraphDataRequest(ZqCurve graph, int32_t request, int32_t count, void* data) {
  return Request<Graph>(graph, request, count, data);
}

int32_t Zq_GradientControlRequest(ZqCurve, int32_t, int32_t, void*) { return -1; }
int32_t Zq_GraphControlRequest(ZqCurve, int32_t, int32_t, void*) { return -1; }
