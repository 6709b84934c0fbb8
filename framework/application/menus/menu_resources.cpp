#include "framework/application/menus/menu_resources.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "framework/application/events/event.h"
#include "framework/application/events/input.h"
#include "framework/application/menus/menu_manager.h"
#include "framework/application/menus/popup_menu.h"
#include "framework/foundation/resources/resources.h"
#include "framework/foundation/streams/memory_stream.h"
#include "framework/foundation/text/text.h"

// ---- Reading ----

// Numbers have their most significant byte first, titles a length byte in front.
//   menu   4 bytes unused, 4 the count of items, then the items
//   item   4 the command or 0, 4 unused, 4 the kind; then, as the kind has them, its
//          title, key (1 byte, 1 not 0 for Shift, 2 unused), icon (4, 4 unused), submenu (4)
namespace {

class MenuReader {
 public:
  MenuReader(FWMenuResource& resource, const FWMenuDescription& common)
      : resource(resource), common(common) {}

  // Null when there is no such menu, or an empty one. Throws for a damaged one.
  const std::vector<FWMenuDescription>* ReadMenu(int32_t id) {
    if (std::ranges::find(openMenus, id) != openMenus.end()) throw FWReadFailedException();  // holds itself
    if (id != int16_t(id)) return nullptr;
    const FWResourceBuffer bytes(FourCC("FMNU"), int16_t(id));
    if (!bytes.GetData()) return nullptr;
    FWMemoryStream stream(FWAccess::read, FWByteOrder::big, bytes.GetData(), bytes.GetSize());
    stream.ReadLong();
    const int32_t count = stream.ReadLong();
    if (count <= 0) return nullptr;

    openMenus.push_back(id);
    std::vector<FWMenuDescription> items;
    for (int32_t index = 0; index < count; ++index) items.push_back(ReadItem(stream, id, index));
    openMenus.pop_back();
    return &resource.tables.emplace_back(std::move(items));
  }

 private:
  FWMenuDescription ReadItem(FWStream& stream, int32_t id, int32_t index) {
    FWMenuDescription item = common;
    item.command = stream.ReadLong();
    if (item.command == 0) item.command = int32_t(uint32_t(id) * 65536 + uint32_t(index) + 1);
    stream.ReadLong();
    const uint32_t kind = stream.ReadULong();
    if (kind == FourCC("sept")) {
      item.title = "-";
      item.flags |= FWUserOp::kSeparator;
      item.update = item.execute = nullptr;
      return item;
    }
    item.title = ReadTitle(stream);
    switch (kind) {
      case FourCC("stnd"):
        break;
      case FourCC("icon"):
        ReadIcon(stream, item);
        break;
      case FourCC("scut"):
        ReadKey(stream, item);
        break;
      case FourCC("scon"):
        ReadKey(stream, item);
        ReadIcon(stream, item);
        break;
      case FourCC("subm"):
        ReadSubmenu(stream, item);
        break;
      default:
        throw FWReadFailedException();
    }
    return item;
  }

  std::string_view ReadTitle(FWStream& stream) {
    std::string title(stream.ReadUChar(), 0);
    stream.ReadBytes(title.data(), int64_t(title.size()));
    title.resize(FWWholeCharacters(title, 63));
    return resource.titles.emplace_back(std::move(title));
  }

  static void ReadIcon(FWStream& stream, FWMenuDescription& item) {
    item.icon = stream.ReadLong();
    stream.ReadLong();
  }

  static void ReadKey(FWStream& stream, FWMenuDescription& item) {
    item.key = stream.ReadChar();
    item.modifiers = FWEvent::kCommand;
    if (stream.ReadBool()) item.modifiers |= FWEvent::kShift;
    stream.ReadShort();
  }

  void ReadSubmenu(FWStream& stream, FWMenuDescription& item) {
    item.flags |= FWUserOp::kMenu;
    const std::vector<FWMenuDescription>* const items = ReadMenu(stream.ReadLong());
    if (!items) return;
    item.table = items->data();
    item.count = int32_t(items->size());
  }

  FWMenuResource& resource;
  const FWMenuDescription common;  // what all items have
  std::vector<int32_t> openMenus;  // being read
};

}  // namespace

const std::vector<FWMenuDescription>* ReadMenuResource(int32_t id, FWMenuResource& resource,
                                                       FWOpCallback update, FWOpCallback execute,
                                                       bool isPopup) {
  try {
    const uint32_t flags = isPopup ? FWUserOp::kCheckable | 2u : 0u;
    return MenuReader(resource, {.flags = flags, .update = update, .execute = execute}).ReadMenu(id);
  } catch (const FWException&) {
    return nullptr;
  }
}

static FWMenuDescription DescribeMenu(int32_t id, const std::vector<FWMenuDescription>& items) {
  return {.command = id, .table = items.data(), .count = int32_t(items.size())};
}

void InstallMenuResource(int32_t id, FWOpCallback update, FWOpCallback execute) {
  FWMenuResource resource;
  if (const auto items = ReadMenuResource(id, resource, update, execute, false)) {
    FWMenuMgr::Instance().SetMenuBar(std::make_unique<FWOpMenu>(DescribeMenu(id, *items)));
  }
}

void GetMenuItemText(int32_t id, int32_t item, FWString& out) {
  FWMenuResource resource;
  const auto items = ReadMenuResource(id, resource, nullptr, nullptr, false);
  if (items && item >= 1 && item <= int32_t(items->size())) out = (*items)[size_t(item) - 1].title;
}

// ---- Popup menus ----

static std::unique_ptr<FWPopupMenu> MakePopupMenu(int32_t id) {
  FWMenuResource resource;
  const auto items = ReadMenuResource(id, resource, nullptr, nullptr, true);
  return items ? std::make_unique<FWPopupMenu>(new FWOpMenu(DescribeMenu(id, *items)), true) : nullptr;
}

int32_t PopupMenuTrack(int32_t id, int32_t initialItem, int32_t checkedItem, const FWPoint* point) {
  return PopupMenuTrackWithPrep(id, initialItem, checkedItem, point, nullptr);
}

int32_t PopupMenuTrackWithPrep(int32_t id, int32_t initialItem, int32_t checkedItem, const FWPoint* point,
                               FWMenuPopupPrep* prep) {
  const std::unique_ptr<FWPopupMenu> popup = MakePopupMenu(id);
  if (!popup) return 0;
  popup->SetPlacement(point ? FWPopupMenu::kItemAtPoint : FWPopupMenu::kCentered);
  popup->GetMenu()->CheckItem(checkedItem - 1, true);
  if (prep) prep->Prepare(*popup);
  FWUserOp* chosen = nullptr;
  popup->Track(point ? *point : FWGetMouse(), std::max(initialItem, 0) - 1, &chosen);
  return chosen ? chosen->GetCommand() : 0;
}

bool PopupMenuMeasure(int32_t id, int32_t* width, int32_t* height) {
  const std::unique_ptr<FWPopupMenu> popup = MakePopupMenu(id);
  if (!popup) return false;
  popup->Measure(width, height);
  if (DiskImage* const arrow = DiskImage::GetImage(700, FourCC("argb"))) {
    *width += arrow->GetWidth() + 4;
    DiskImage::ReleaseImage(arrow);
  }
  return true;
}
