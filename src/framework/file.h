#pragma once

#include "framework/list.h"
#include "framework/string.h"
#include "platform/files.h"

// What operations on files give when they fail for a known reason; -1 otherwise.
enum FileError : int {
    file_not_open = static_cast<int>(0x80006002), // also: missing, or forbidden
    file_not_a_file = static_cast<int>(0x80006004),
    file_not_a_folder = static_cast<int>(0x80006005),
};

// One path of the file system: an open file, or a folder that can be listed. It belongs to one thread.
class PFile {
public:
    using Mode = platform::OpenMode;

    // Opens an existing folder in every mode. An empty path opens nothing.
    explicit PFile(const PString& path, Mode mode = Mode::read);

    int Status() const { return status_; } // 0 = open, -1 = nothing was opened, else a FileError
    bool Exists() const { return exists_; }
    bool IsFolder() const { return is_folder_; }
    const PString& Path() const { return path_; } // from the root

    // Files. Results are numbers of bytes and positions; a failure gives -1 or a FileError.

    int Read(void* target, int count);
    int Write(const void* bytes, int count);
    int ReadAt(int64_t offset, void* target, int count) const; // the position stays
    int WriteAt(int64_t offset, const void* bytes, int count); // the position stays
    int64_t Seek(int64_t offset, platform::SeekOrigin origin);
    int64_t Rewind() { return Seek(0, platform::SeekOrigin::start); }
    int64_t GetSize() const;

    // Folders. A null pattern matches every name; patterns ignore case.

    // Appends the full paths of the files, sorted by name, without those whose names begin with a dot.
    void ListFiles(TObjectList<PString*>& paths, const char* pattern = nullptr) const;

    // Steps through all entries, sorted by name. 0, or -1 at the end.
    int FindFirst(PString& name, const char* pattern = nullptr, bool* is_folder = nullptr);
    int FindNext(PString& name, bool* is_folder = nullptr);

    int CreateSubdirectory(const PString& name);

    // Both

    // Removes the file, or the folder if it is empty. 0 or -1.
    int Delete();

    // Gives the file or folder another name in the same folder and opens it again for reading and writing.
    // -1 when that name is taken.
    int Rename(const PString& name);

private:
    void Open(Mode mode);
    int FileStatus() const;

    PString path_;
    int status_ = -1;
    bool exists_ = false;
    bool is_folder_ = false;
    platform::File file_;
    std::vector<platform::Entry> listing_;
    size_t next_entry_ = 0;
};

// Creates every missing folder of a path. 0 when the folder is there afterwards, else -1.
int make_directories(const PString& path);

// Replaces the file; the old one stays when this fails. Gives the number of bytes, or -1.
int write_file_utf8(const PString& path, const void* bytes, int count);

// Replaces the file `to` by a copy; the old one stays when this fails. 0 or -1.
int copy_file(const PString& from, const PString& to);

// Whether there is a file that can be read.
bool file_exists_utf8(const PString& path);

// Deletes "LastSession.txt" in the settings folder when asked to: that file is only meant for one run.
class SessionTempFile {
public:
    explicit SessionTempFile(const PString& settings_folder) : folder_(settings_folder) { }

    void DeleteFile() const;

private:
    PString folder_;
};
