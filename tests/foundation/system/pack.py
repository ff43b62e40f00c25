"""pack.py ARCHIVE PATH...: a Zip archive of files, folders and links. A path ../x is a file that leads out of it."""

import os
import stat
import sys
import zipfile

with zipfile.ZipFile(sys.argv[1], "w") as archive:
    for top in sys.argv[2:]:
        if top.startswith("../"):
            archive.writestr(top, "x")
            continue
        paths = [top] + [os.path.join(folder, name) for folder, _, names in os.walk(top) for name in names]
        for path in paths:
            if os.path.islink(path):
                link = zipfile.ZipInfo(path)
                link.create_system = 3
                link.external_attr = (stat.S_IFLNK | 0o777) << 16
                archive.writestr(link, os.readlink(path))
            else:
                archive.write(path)
