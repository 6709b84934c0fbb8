#pragma once

class FWUserOp;

// For menus: the Edit commands go to the focus window.
int CanCutCommand(FWUserOp* item);
int CanCopyCommand(FWUserOp* item);
int CanPasteCommand(FWUserOp* item);
int CanClearCommand(FWUserOp* item);
int CanSelectAllCommand(FWUserOp* item);
int CanSelectNoneCommand(FWUserOp* item);
int DoCutCommand(FWUserOp* item);
int DoCopyCommand(FWUserOp* item);
int DoPasteCommand(FWUserOp* item);
int DoClearCommand(FWUserOp* item);
int DoSelectAllCommand(FWUserOp* item);
int DoSelectNoneCommand(FWUserOp* item);
int DisableMenuItem(FWUserOp* item);
