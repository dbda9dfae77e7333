#!/bin/sh
# Scans the simulated EtherCAT bus: writes the description of all its slaves, also of those that are pulled.
if [ $# -ne 2 ] || [ "$1" != -rescan ]; then
  echo "usage: start_ECScan.sh -rescan FILE" >&2
  exit 2
fi
cat "$(dirname "$0")/simulated_bus.xml" > "$2.new" && mv -- "$2.new" "$2"
