#!/bin/sh
# Scans the simulated EtherCAT bus: writes the description of all its slaves, also of those that are pulled.
if [ $# -ne 2 ] || [ "$1" != -rescan ]; then
  echo "usage: start_ECScan.sh -rescan FILE" >&2
  exit 2
fi
# Others may write into the folder, too: links that lie there are replaced, not followed.
cp -T --remove-destination -- "$(dirname "$0")/simulated_bus.xml" "$2.new" && mv -T -- "$2.new" "$2"
