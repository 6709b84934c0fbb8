#pragma once

#include "common/interface_record.h"
#include "pellix/link/slave_link_block.h"
#include "platform/shared_memory.h"
#include "zavuv/path.h"

// "Pellix.pxq" in the program folder, which is rendered without being named: a person's own, or the job that
// the network slave has handed over. How far it is stands in three places: in the files (job_file.h), in the
// link, and in a lock that whoever renders it holds, and that the system takes back from a program that dies.
// They are put together here. Both programs ask here, and nowhere else.
class FolderJob {
 public:
  explicit FolderJob(SlaveLinkBlock& link);
  ~FolderJob();  // gives up what this program has taken
  FolderJob(const FolderJob&) = delete;

  enum class State {
    none,
    waiting,  // for a Pellix that takes it
    rendering,
    lost,  // the program that rendered it has died, or a person's file has taken its place
    done,
    failed,
    aborted,
  };
  State GetState() const;   // of the last job of the slave
  bool IsRendered() const;  // by whatever program, and whosever it is

  // ---- The slave ----

  // Moves the control file to its place, and asks for a render that doesn't leave the folder. Throws an
  // FS_Exception, which is FS_InvalidPrivilegeX while another one is rendered, and leaves nothing then. A
  // person's own file gets another name.
  void HandOver(const Zavuv::FS_Path& controlFile, const Zavuv::FS_Path& jobFolder);
  bool Withdraw();  // one that waits or is lost; false when there is none

  // ---- Pellix ----

  // Each makes it this program's until End(). False when there is nothing to take, or another program has it.
  bool Take();           // whosever it is
  bool TakeFromSlave();  // when that asks for a render
  bool TakeFromPerson();

  // Whether that which was taken last has been handed over. Of a person's own the slave hears nothing.
  bool IsFromSlave() const { return isFromSlave; }
  SlaveLinkBlock& GetLink() const { return link; }

  // With the errors of the record. The slave may send the next one at once.
  void End(State outcome, const InterfaceRec& record);

 private:
  void Release();

  SlaveLinkBlock& link;
  mutable platform::NamedMutex lock;
  bool isTaken = false;  // by this program
  bool isFromSlave = false;
};
