// The whole schema, as the steps that lead to it. Phones in use stand at every one of these versions, so a
// change of the schema is a new step at the end.

/** The statements that lead to version 1, 2, 3 and so on. */
export const migrations: readonly (readonly string[])[] = [
  [
    `CREATE TABLE IF NOT EXISTS local_devices (
      id TEXT PRIMARY KEY NOT NULL,
      account_id TEXT NOT NULL,
      yard_id TEXT NOT NULL,
      area_id TEXT,
      kind TEXT NOT NULL,
      driver_id TEXT NOT NULL,
      model TEXT NOT NULL,
      display_name TEXT NOT NULL,
      hardware_id TEXT,
      identity_quality TEXT NOT NULL,
      capability_schema_version INTEGER NOT NULL,
      capability_json TEXT NOT NULL,
      home_visible INTEGER NOT NULL DEFAULT 1,
      cloud_device_id TEXT,
      cloud_binding_status TEXT NOT NULL DEFAULT 'local-only',
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    )`,
    `CREATE UNIQUE INDEX IF NOT EXISTS idx_local_devices_stable_identity
      ON local_devices (account_id, hardware_id)
      WHERE hardware_id IS NOT NULL AND identity_quality = 'stable'`,
    `CREATE INDEX IF NOT EXISTS idx_local_devices_workspace
      ON local_devices (account_id, yard_id, home_visible, updated_at DESC)`,
    `CREATE TABLE IF NOT EXISTS local_transport_bindings (
      device_id TEXT NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      route TEXT NOT NULL,
      peripheral_locator TEXT,
      credential_alias TEXT,
      last_discovered_at INTEGER,
      PRIMARY KEY (device_id, route)
    )`,
    `CREATE TABLE IF NOT EXISTS local_device_endpoints (
      device_id TEXT NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      endpoint_id TEXT NOT NULL,
      display_name TEXT NOT NULL,
      area_id TEXT,
      sort_order INTEGER NOT NULL DEFAULT 0,
      enabled INTEGER NOT NULL DEFAULT 1,
      metadata_json TEXT NOT NULL DEFAULT '{}',
      PRIMARY KEY (device_id, endpoint_id)
    )`,
    `CREATE TABLE IF NOT EXISTS local_device_state_snapshots (
      device_id TEXT PRIMARY KEY NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      source TEXT NOT NULL,
      session_id TEXT NOT NULL,
      observed_at INTEGER NOT NULL,
      device_revision INTEGER,
      quality TEXT NOT NULL,
      state_json TEXT NOT NULL,
      updated_at INTEGER NOT NULL
    )`,
    `CREATE TABLE IF NOT EXISTS light_diy_programs (
      id TEXT PRIMARY KEY NOT NULL,
      account_id TEXT NOT NULL,
      yard_id TEXT NOT NULL,
      device_id TEXT REFERENCES local_devices (id) ON DELETE SET NULL,
      name TEXT NOT NULL,
      schema_version INTEGER NOT NULL,
      topology_revision INTEGER NOT NULL,
      content_hash TEXT NOT NULL,
      program_json TEXT NOT NULL,
      device_program_status TEXT NOT NULL DEFAULT 'draft',
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    )`,
    `CREATE INDEX IF NOT EXISTS idx_light_diy_workspace
      ON light_diy_programs (account_id, yard_id, updated_at DESC)`,
    `CREATE TABLE IF NOT EXISTS tidro_settings (
      device_id TEXT PRIMARY KEY NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      payload_json TEXT NOT NULL,
      confirmed_fields_json TEXT NOT NULL DEFAULT '[]',
      read_at INTEGER NOT NULL
    )`,
    `CREATE TABLE IF NOT EXISTS tidro_sites (
      device_id TEXT NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      site_number INTEGER NOT NULL,
      name TEXT NOT NULL,
      photo_path TEXT,
      disabled INTEGER NOT NULL DEFAULT 0,
      manual_duration_seconds INTEGER NOT NULL DEFAULT 300,
      PRIMARY KEY (device_id, site_number)
    )`,
    `CREATE TABLE IF NOT EXISTS tidro_programs (
      device_id TEXT NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      slot INTEGER NOT NULL,
      payload_json TEXT NOT NULL,
      downloaded_payload_json TEXT,
      last_downloaded_at INTEGER,
      PRIMARY KEY (device_id, slot)
    )`,
    // No link to the device: a backup outlives the controller that it was taken from.
    `CREATE TABLE IF NOT EXISTS tidro_program_backups (
      id TEXT PRIMARY KEY NOT NULL,
      account_id TEXT NOT NULL,
      yard_id TEXT NOT NULL,
      name TEXT NOT NULL,
      model TEXT NOT NULL,
      selected_program_slot INTEGER NOT NULL DEFAULT 0,
      payload_json TEXT NOT NULL,
      created_at INTEGER NOT NULL
    )`,
    `CREATE TABLE IF NOT EXISTS tidro_records (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      device_id TEXT NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      site_number INTEGER,
      mode INTEGER NOT NULL,
      result_code INTEGER NOT NULL DEFAULT 0,
      started_at_seconds INTEGER NOT NULL,
      duration_seconds INTEGER NOT NULL,
      imported_at INTEGER NOT NULL
    )`,
    // NULLs never equal each other in an index, so records without a site need a number there.
    `CREATE UNIQUE INDEX IF NOT EXISTS idx_tidro_records_identity
      ON tidro_records (
        device_id, COALESCE(site_number, -1), mode, result_code, started_at_seconds, duration_seconds
      )`,
    `CREATE TABLE IF NOT EXISTS tidro_protocol_capabilities (
      device_id TEXT PRIMARY KEY NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      firmware_version TEXT NOT NULL,
      password_readback INTEGER,
      settings_readback INTEGER,
      program_readback INTEGER,
      stable_identity INTEGER,
      updated_at INTEGER NOT NULL
    )`,
    `CREATE TABLE IF NOT EXISTS local_light_groups (
      id TEXT PRIMARY KEY NOT NULL,
      account_id TEXT NOT NULL,
      yard_id TEXT NOT NULL,
      area_id TEXT,
      name TEXT NOT NULL,
      home_visible INTEGER NOT NULL DEFAULT 1,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    )`,
    `CREATE TABLE IF NOT EXISTS local_light_group_members (
      group_id TEXT NOT NULL REFERENCES local_light_groups (id) ON DELETE CASCADE,
      device_id TEXT NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      sort_order INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (group_id, device_id)
    )`,
    `CREATE TABLE IF NOT EXISTS local_scenes (
      id TEXT PRIMARY KEY NOT NULL,
      account_id TEXT NOT NULL,
      yard_id TEXT NOT NULL,
      name TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    )`,
    `CREATE TABLE IF NOT EXISTS local_scene_actions (
      scene_id TEXT NOT NULL REFERENCES local_scenes (id) ON DELETE CASCADE,
      action_order INTEGER NOT NULL,
      command_json TEXT NOT NULL,
      PRIMARY KEY (scene_id, action_order)
    )`,
    `CREATE TABLE IF NOT EXISTS offline_workspace_cache (
      account_id TEXT PRIMARY KEY NOT NULL,
      active_yard_id TEXT,
      profile_json TEXT,
      yards_json TEXT NOT NULL,
      areas_by_yard_json TEXT NOT NULL,
      synced_at INTEGER NOT NULL
    )`,
    // No link to the device: an entry is there before its device is.
    `CREATE TABLE IF NOT EXISTS device_onboarding_journal (
      id TEXT PRIMARY KEY NOT NULL,
      account_id TEXT NOT NULL,
      yard_id TEXT NOT NULL,
      driver_id TEXT NOT NULL,
      peripheral_locator TEXT NOT NULL,
      hardware_id TEXT,
      credential_alias TEXT,
      stage TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    )`,
  ],
  [
    `CREATE TABLE IF NOT EXISTS tidro_device_preferences (
      device_id TEXT PRIMARY KEY NOT NULL REFERENCES local_devices (id) ON DELETE CASCADE,
      show_disabled_sites INTEGER NOT NULL DEFAULT 1,
      selected_program_slot INTEGER NOT NULL DEFAULT 1,
      battery_life_months INTEGER,
      battery_replaced_on TEXT
    )`,
    `INSERT OR IGNORE INTO tidro_device_preferences (device_id)
      SELECT id FROM local_devices WHERE kind = 'irrigation-controller'`,
  ],
  [
    // No link to a device: what a schedule acts on may be in the cloud only.
    `CREATE TABLE IF NOT EXISTS local_schedules (
      account_id TEXT NOT NULL,
      yard_id TEXT NOT NULL,
      id TEXT NOT NULL,
      kind TEXT NOT NULL,
      target_kind TEXT NOT NULL,
      target_id TEXT NOT NULL,
      enabled INTEGER NOT NULL DEFAULT 1,
      schema_version INTEGER NOT NULL,
      definition_json TEXT NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      PRIMARY KEY (account_id, yard_id, id)
    )`,
    `CREATE INDEX IF NOT EXISTS idx_local_schedules_workspace
      ON local_schedules (account_id, yard_id, kind, updated_at DESC)`,
    `CREATE INDEX IF NOT EXISTS idx_local_schedules_target
      ON local_schedules (account_id, yard_id, target_kind, target_id)`,
  ],
  [
    // An account may hold several devices with one cloud id until now: the newest keeps it.
    `UPDATE local_devices SET cloud_device_id = NULL, cloud_binding_status = 'local-only'
      WHERE EXISTS (
        SELECT 1 FROM local_devices AS newer
        WHERE newer.account_id = local_devices.account_id
          AND newer.cloud_device_id = local_devices.cloud_device_id
          AND (newer.updated_at, newer.rowid) > (local_devices.updated_at, local_devices.rowid)
      )`,
    `CREATE UNIQUE INDEX IF NOT EXISTS idx_local_devices_cloud_identity
      ON local_devices (account_id, cloud_device_id)
      WHERE cloud_device_id IS NOT NULL`,
  ],
  [
    `CREATE TABLE IF NOT EXISTS light_schedule_id_allocator (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      next_id INTEGER NOT NULL
    )`,
  ],
  [
    // Every start undoes the attempts that stand there, and an old one may name a device that is in use since.
    'DELETE FROM device_onboarding_journal',
  ],
]
