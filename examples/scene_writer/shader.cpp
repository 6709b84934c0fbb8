#include "examples/scene_writer/shader.h"

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {

static void AddObjects(ByteWriter& out, const std::vector<Shader::Object>& objects) {
  constexpr uint32_t kUnused = 0, kHead = 8;
  ByteWriter list;
  for (const Shader::Object& object : objects) {
    list.Add(object.parameterOffset, uint32_t(kHead + object.content.size()), uint32_t(object.kind), kUnused);
    list.AddText(object.content);
  }
  out.Add(FourCC("SHA2"), kHead + list.Size(), uint32_t(objects.size()));
  out.AddText(list.Content());
}

void AddShader(ByteWriter& out, const Shader& shader, SharedParts& shared) {
  constexpr uint32_t kInObject = 1 << 5;
  const uint32_t target =
      uint32_t(shader.purpose) | uint32_t(shader.blend) | (shader.placement ? kInObject : 0);
  ByteWriter record;
  AddMatrix<float>(record, shader.placement ? Inverse(*shader.placement) : Placement());
  record.Add(shared.Reference(shader.library), target, shader.amount, shader.bumpHeight,
             uint32_t(shader.parameters.size()));
  record.AddText(shader.parameters);
  out.Add(FourCC("SHAD"), record.Size());
  out.AddText(record.Content());

  const Vector& box = shader.box;
  if (box.x > 0 || box.y > 0 || box.z > 0) {
    out.Add(FourCC("SFAL"));
    AddVector(out, box);
  }
  if (!shader.objects.empty()) AddObjects(out, shader.objects);
  if (shader.word != 0) out.Add(FourCC("ABLD"), shader.word);
}

}  // namespace scene_writer
