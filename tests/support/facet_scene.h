#pragma once

#include <initializer_list>
#include <memory>
#include <vector>

#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/projection.h"
#include "engine/surfaces/scan_conversion.h"

namespace test_support {

// A frame that shows facets on the samples of a square, without any file. The camera looks along z and sees
// as far to the sides as ahead.
class FacetScene {
 public:
  explicit FacetScene(int32_t side) {
    engine::ResetErrorState();
    engine::InitHeaps(0);
    engine::frame = engine::FrameState();
    engine::FrameSettings& settings = engine::frame.settings;
    engine::SetRect(settings.raster.sampleRect, -side / 2, -side / 2, side / 2, side / 2);
    settings.raster.imageRect = settings.raster.sampleRect;
    engine::frame.camera.projection.scale = side;
    engine::frame.camera.projection.inverseScale = 1.0 / side;
    engine::frame.camera.depthTolerance = 1e-10;
  }
  ~FacetScene() {
    ForgetGroups();
    engine::ResetFacetTable();
    engine::FreeAllHeaps();
    engine::frame = engine::FrameState();
  }
  FacetScene(const FacetScene&) = delete;

  static void ForgetGroups() { engine::groups = engine::GroupList(); }

  engine::GroupRec& AddGroup(uint32_t flags) {
    engine::GroupRec& group = *ownGroups.emplace_back(std::make_unique<engine::GroupRec>());
    group.flags = engine::kGroupVisible | flags;
    group.facets.stride = engine::kPlainFacetSize;
    group.vertices.stride = sizeof(engine::VertexRec);
    engine::GroupList& list = engine::groups;
    (list.last ? list.last->next : list.first) = &group;
    return *(list.last = &group);
  }

  // With corners in camera space. The width is that of points and lines, in samples.
  static engine::FacetRec& AddFacet(engine::GroupRec& group, std::initializer_list<engine::Point> corners,
                                    float width = 0) {
    engine::FacetRec facet;
    facet.group = &group;
    facet.flags = uint32_t(corners.size() - 1);
    if (group.flags & engine::kGroupTransparencyPass) facet.flags |= engine::kFacetTransparent;
    uint32_t clippedCount = 0;
    for (const engine::Point& corner : corners) {
      engine::VertexRec* vertex = engine::ClcsAppendVertex(&group);
      facet.vertex[&corner - corners.begin()] = vertex;
      clippedCount += engine::IsPointClipped(corner);
      vertex->position = corner;
      engine::ClcsProjectPoint(vertex->position.x, vertex->position.y, vertex->position.z);
    }
    facet.flags |= clippedCount << engine::kFacetClippedShift;
    if (corners.size() <= 2) facet.line.width[0] = facet.line.width[1] = width;
    SetScreenPlace(facet);
    return *engine::ClcsAppendFacet(facet);
  }

 private:
  static void SetScreenPlace(engine::FacetRec& facet) {
    engine::FacetScanRec scan;
    engine::ClcsSetupScanFacet(facet, scan, nullptr);
    bool facing;
    if (scan.cornerCount == 0 || !engine::ClcsFacetDepthPlane(scan, facet.depthPlane, facing) ||
        !engine::ClcsFacetScanRows(scan, facet.flags, facet.firstRow, facet.lastRow))
      facet.flags |= engine::kFacetRemoved;
  }

  std::vector<std::unique_ptr<engine::GroupRec>> ownGroups;
};

}  // namespace test_support
